import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { ownPages } from '../tabs/OwnPage.tsx'

const scheme = 'vexlan://'
const suggestedPages = ['version', 'updates', 'bookmarks', 'history'] as const

/** For whoever types the address of a page of ours. None for any other text, which the core answers. */
export function suggestOwnPages(query: string): readonly OmniboxSuggestion[] | undefined {
  const typed = query.toLowerCase()
  const isOurs = typed.startsWith('vexlan') && (scheme.startsWith(typed) || typed.startsWith(scheme))
  if (!isOurs) return undefined
  const { browser, releaseNotes, settings } = currentTranslations()
  const titles = {
    version: settings.version.nativeBuildDetails,
    updates: releaseNotes.title,
    bookmarks: browser.bookmarks.bookmarks,
    history: browser.bookmarks.history,
  }
  return suggestedPages
    .filter((name) => ownPages.get(name) && `${scheme}${name}`.startsWith(typed))
    .map((name) => ({
      id: `internal:${name}`,
      title: titles[name],
      subtitle: scheme + name,
      target: scheme + name,
      source: 'urlCompletion',
      kind: 'urlCompletion',
      priority: 10,
      matchRanges: [],
    }))
}
