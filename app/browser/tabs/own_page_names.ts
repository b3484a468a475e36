import { currentTranslations } from '../../l10n/l10n.ts'
import type { InternalPageTarget } from './internal_pages.ts'

/** What a page of our own is called; nothing for the start page, which screens name themselves. */
export function ownPageName(page: InternalPageTarget): string | undefined {
  const { browser, internalPages, onboarding, releaseNotes, settings } = currentTranslations()
  const names: Partial<Record<InternalPageTarget, string>> = {
    onboarding: onboarding.welcome.title,
    version: settings.version.nativeBuildDetails,
    updates: releaseNotes.title,
    unknownInternal: internalPages.unavailableTitle,
    bookmarks: browser.bookmarks.bookmarks,
    history: browser.bookmarks.history,
  }
  return names[page]
}
