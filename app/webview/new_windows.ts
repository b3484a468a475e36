import type { PageElement } from './page_layer.ts'

/** A window that a page has opened, until an element takes it. */
export interface OpenedWindow {
  readonly partition: string
  attach(element: PageElement): void
  discard(): void
}

export interface NewWindowEvent extends Event {
  readonly windowId: number
  readonly targetUrl: string
  readonly name: string
  readonly initialWidth: number
  readonly initialHeight: number
  readonly partition: string
  readonly windowOpenDisposition: WindowDisposition
  readonly window: OpenedWindow
}

/** How the person or the page wants a new window to open. */
export type WindowDisposition =
  'new_foreground_tab' | 'new_background_tab' | 'new_popup' | 'new_window' | (string & {})

const opened = new Map<number, OpenedWindow>()

export function keepOpenedWindow({ windowId, partition, window }: NewWindowEvent): void {
  opened.set(windowId, {
    partition,
    attach: (element) => window.attach(element),
    discard: () => window.discard(),
  })
}

export function takeOpenedWindow(windowId: number): OpenedWindow | undefined {
  const window = opened.get(windowId)
  opened.delete(windowId)
  return window
}

/** Nobody will show it: the page that has opened it sees it closed. */
export function discardOpenedWindow(windowId: number): void {
  takeOpenedWindow(windowId)?.discard()
}
