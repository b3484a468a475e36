import { currentTranslations } from '../../l10n/l10n.ts'
import { type InternalPageTarget, resolveInternalPage } from './internal_pages.ts'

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

/** Of a tab that is told of by its title or, without one, by its address: our pages have only that. */
export function readableTabName(name: string): string {
  const page = resolveInternalPage(name)
  if (name !== '' && page === 'webView') return name
  return ownPageName(page) ?? currentTranslations().browser.homeTitle
}
