import { atom, type Getter } from 'jotai'
import type { SearchStart } from '../../../../protocol/page_views.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { FeatureDoor } from '../../../platform/feature_door.ts'
import type { InternalPageTarget } from '../../tabs/internal_pages.ts'
import { type BrowserTabState, pageOf } from '../../tabs/tab_state.ts'
import { activeTabProvider } from '../../workspace/workspace.ts'
import type { ExtractText } from '../page_article.ts'

/** What can be done with what a tab shows: with a web page, a document, a page of our own. The rest isn't there. */
export interface TabPresentation {
  readonly gestures?: TabGesturePolicy
  readonly zoom?: ZoomedContent
  readonly find?: SearchedContent
  readonly extractText?: ExtractText
  /** A document gives itself, everything else its address. */
  readonly share?: SharedLink | SharedFile
  readonly print?: () => void
  /** For what may be one file rather than a page. Answers whether it was. */
  readonly saveFile?: () => Promise<boolean>
  /** What its menu has besides, for what lies at the press or is selected there. */
  readonly menuAt?: (press: MouseEvent) => readonly MenuEntry[]
  /** The document itself, and where the window can read it; none once it has gone. */
  readonly findFile?: () => Promise<{ readonly path: string; readonly name: string } | undefined>
  /** Gives it the keyboard, a page only when it is `ready`. */
  readonly focus?: (ready?: Promise<unknown>) => void
  /** It comes from a site, which has settings. */
  readonly hasSite?: boolean
  /** The text can be changed in place, as a translation does. */
  readonly hasLiveText?: boolean
}

interface SharedLink {
  readonly url: string
  readonly title: string
}

interface SharedFile {
  readonly save: () => Promise<void>
}

/** What the person can do with a tab from its bars. */
export interface TabGesturePolicy {
  /** Without bars the page has the whole window, and no gesture leads out of it. */
  readonly hasBars: boolean
  /** Whether its neighbours can take its place under a finger. */
  readonly hasNeighbours: boolean
}

export type ZoomChange = 'larger' | 'smaller' | 'reset'

export interface ZoomedContent {
  percent(): number
  change(to: ZoomChange): Promise<void>
}

/** Who searches it tells the results to `browserPageFindService.report`. */
export interface SearchedContent {
  /** Another one for everything that is searched by itself. */
  readonly key: string
  /** Somebody is about to search. */
  prepare?(): Promise<void>
  /** What the person has marked there and may look for, as it is when this is called. */
  selectedWords(): Promise<string>
  search(query: string, start: SearchStart): Promise<void>
  step(forward: boolean): Promise<void>
  /** Takes the marks away. */
  clear(): Promise<void>
  /** The same, for a person who has what they looked for: the match stays selected. */
  finish(): Promise<void>
}

const ordinary: TabGesturePolicy = { hasBars: true, hasNeighbours: true }
const nothing: TabPresentation = {}

/** Who shows something in tabs says here what can be done with it. */
export const tabPresentations = new FeatureDoor<
  InternalPageTarget,
  (get: Getter, state: BrowserTabState) => TabPresentation
>(['webView', 'onboarding', 'pdfViewer'])

/** Who shows the same document over it, in another way, is asked in its place for as long as that lasts. */
export const coveringPresentations = new FeatureDoor<
  'reader' | 'translation',
  (get: Getter, state: BrowserTabState, covered: TabPresentation) => TabPresentation | undefined
>(['reader', 'translation'])

/** What the tab in front shows, and what can be done with it. */
export const presentationProvider = atom((get): TabPresentation => {
  const state = get(activeTabProvider)
  const shown = (state && tabPresentations.get(pageOf(state))?.(get, state)) ?? nothing
  if (!state) return shown
  return coveringPresentations
    .entries()
    .reduce((below, [, cover]) => cover(get, state, below) ?? below, shown)
})

export const tabGesturePolicyProvider = atom((get) => get(presentationProvider).gestures ?? ordinary)
