import { useAtomValue } from 'jotai'
import type { ComponentType } from 'react'
import { FeatureDoor } from '../../platform/feature_door.ts'
import type { InternalPageTarget } from './internal_pages.ts'
import { browserTabProvider } from './open_tabs.ts'
import { pageOf } from './tab_state.ts'

interface OwnPageProps {
  readonly tabId: string
  /** Nobody scrolls it there: what lies below its first screen needn't be built. */
  readonly isOnCard?: boolean
}

type OwnPageName = Exclude<InternalPageTarget, 'webView'>

/**
 * The pages of our own that a tab shows in place of a live one. The feature that has one adds it here. It fills its
 * container, and may be seen twice at once: in front and, small and inert, on the tab's card.
 */
export const ownPages = new FeatureDoor<OwnPageName, ComponentType<OwnPageProps>>([
  'home',
  'onboarding',
  'bookmarks',
  'history',
  'pdfViewer',
  'updates',
  'version',
  'extension',
  'unknownInternal',
])

/** Nothing for a tab with a web page. An address that no feature has a page for shows the home page. */
export function OwnPage(props: OwnPageProps) {
  const page = pageOf(useAtomValue(browserTabProvider(props.tabId)))
  const Page = page === 'webView' ? undefined : (ownPages.get(page) ?? ownPages.get('home'))
  return Page && <Page {...props} />
}
