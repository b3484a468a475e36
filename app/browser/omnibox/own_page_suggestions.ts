import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { ownPages } from '../tabs/OwnPage.tsx'
import { ownPageName } from '../tabs/own_page_names.ts'

const scheme = 'vexlan://'
const suggestedPages = ['version', 'updates', 'bookmarks', 'history'] as const

/** For whoever types the address of a page of ours. None for any other text, which the core answers. */
export function suggestOwnPages(query: string): readonly OmniboxSuggestion[] | undefined {
  const typed = query.toLowerCase()
  const isOurs = typed.startsWith('vexlan') && (scheme.startsWith(typed) || typed.startsWith(scheme))
  if (!isOurs) return undefined
  return suggestedPages
    .filter((name) => ownPages.get(name) && `${scheme}${name}`.startsWith(typed))
    .map((name) => ({
      id: `internal:${name}`,
      title: ownPageName(name) ?? '',
      subtitle: scheme + name,
      target: scheme + name,
      source: 'urlCompletion',
      kind: 'urlCompletion',
      priority: 10,
      matchRanges: [],
    }))
}
