import type { WindowCommand } from './window_keys.ts'

/** What a page of an extension tells the window that shows it. It may say what it likes: nothing here needs trust. */
export type ExtensionPageNews =
  /** How much room it wants, in pixels. */
  | { readonly width: number; readonly height: number }
  | { readonly title: string }
  /** Its own address, when it has come or gone on to another place. Back leads away from a new step. */
  | { readonly at: string; readonly isNewStep: boolean; readonly isLoading: boolean }
  | { readonly isLoaded: true }
  /** Whether it would ask the person before it goes. */
  | { readonly holdsChanges: boolean }
  /** The person has pressed the keys or the button for it. */
  | { readonly step: 'back' | 'forward' }
  /** A key of the browser, which the engine would take for our whole window. */
  | { readonly windowKey: WindowCommand }
  /** The page itself goes through the history of its tab: back by a number below zero. */
  | { readonly steps: number }
  /** The page that fills a tab leads to the web there. */
  | { readonly leaveFor: string }
  /** An address for a tab of its own. */
  | { readonly open: string; readonly isInBackground: boolean }
  /** `byKey`: the person has pressed Escape, which ends what floats and nothing else. */
  | { readonly close: true; readonly byKey: boolean }

/**
 * What its documents may do. Without `allow-top-navigation` and `allow-popups` they can neither replace our window nor
 * open one of the engine's.
 */
export const extensionSandbox = 'allow-scripts allow-same-origin allow-forms allow-modals allow-downloads'

/** The name of a frame that fills a tab: the tab's number follows. */
export const extensionTabName = 'vexlan-tab-'

/** The one field of the message. */
export const extensionPageNews = 'vexlanExtensionPage'

/** The one field of what the window asks the page: whether it would ask the person before it goes. */
export const extensionPageQuestion = 'vexlanExtensionPageQuestion'
