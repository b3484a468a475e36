import { atom } from 'jotai'
import type { ReactNode } from 'react'
import { store } from '../../platform/store.ts'

/**
 * Everything that lies over a screen is an entry of one stack: dialogs, sheets, pages, menus. Any code opens one, with
 * or without a component around it, and waits for its result:
 *
 *     const name = await showGlassModal<string>((modal) => <NameForm onDone={modal.close} />)
 *     if (name === undefined) return      // closed without an answer
 *
 * Most callers want something more specific: `showGlassAlert`, `showGlassConfirmDialog` (glass_alert.tsx),
 * `showGlassSheet` (GlassPopupSheet.tsx), `pushPage` (../routes/pages.ts), `showBrowserToast` (toasts.ts).
 *
 * The host draws the entries above the live pages, makes everything below the top one inert, and gives the focus back
 * to where it was, also into a live page: buttons of a toolbar beside a page say `preventFocusOnPress`, so that the
 * page has it. Escape, the back key and the mouse's back button close the top one.
 *
 * What moves by itself (a sheet, a menu) is a `fullScreen` entry over a transparent barrier: the host then adds no
 * motion, and the content fills the window and places itself.
 *
 *     openOverlay({ presentation: 'fullScreen', barrierColour: 'transparent', onBack: closeMenu, render: … })
 *
 * Such content calls `leave()` when its way out begins, and the function it gets back when it is gone. From the first
 * moment the screen below answers again. Inside, `useGlassModal()` finds the entry and `useBackHandler()` takes Back.
 */
export interface OverlayRequest<Result> {
  /** Opening an id that is open changes that overlay in place, and both callers get its result. */
  readonly id?: unknown
  readonly render: (modal: GlassModalContent<Result>) => ReactNode
  readonly presentation?: GlassModalPresentation
  readonly barrierColour?: string
  /** Whether a tap beside it and Back close it. */
  readonly dismissible?: boolean
  /** Lies above all toasts, also those that come while it is open. */
  readonly isMenu?: boolean
  /** Whether the keys of the browser do nothing while it is on top, as for every question. All else makes way for them. */
  readonly holdsKeys?: boolean
  /** It only explains something: a key of the browser ends it, and means the screen below. */
  readonly isHint?: boolean
  /** Runs on Back in place of everything else. */
  readonly onBack?: (() => void) | undefined
  /** Runs on a press beside it in place of closing, for what may want to stay. */
  readonly onPressBeside?: (() => void) | undefined
}

/** How long each takes to come and to go. What takes no time moves by itself. */
export const presentationMs = {
  centered: 150,
  panel: 150,
  /** A page in a frame over the screen that it belongs to. */
  framedPage: 200,
  fullScreen: 0,
  fullScreenHorizontalSlide: 350,
  /** Opaque pages, which cover the screen below: see `pushPage`. */
  page: 500,
  dialogPage: 500,
  /** Out of a shape of the screen below, and back into it: see `openHeroPage`. */
  heroPage: 0,
}
export type GlassModalPresentation = keyof typeof presentationMs
export type GlassModalDismissReason = 'programmatic' | 'user'

export interface GlassModalResult<Result = unknown> {
  readonly value: Result | undefined
  readonly reason: GlassModalDismissReason
}

/** What the content of an overlay can do with it. */
export interface GlassModalContent<Result = unknown> {
  readonly id: unknown
  readonly close: (result?: Result, reason?: GlassModalDismissReason) => void
  /** The content begins its own way out; it calls the returned function at the end. */
  readonly leave: (result?: Result, reason?: GlassModalDismissReason) => () => void
  /** Runs on Back in place of closing, the latest one first. Returns its removal. */
  readonly registerBackHandler: (handler: () => void, options?: BackHandlerOptions) => () => void
  /** From now on it asks something, or has something to lose. */
  readonly holdKeys: () => void
}

export interface BackHandlerOptions {
  /** Something would be lost: the person is asked before the overlay goes, whatever it makes way for. */
  readonly asksFirst?: boolean | undefined
}

interface BackHandler extends BackHandlerOptions {
  readonly run: () => void
}

export interface GlassModalEntry extends Required<Omit<OverlayRequest<never>, 'onBack' | 'onPressBeside'>> {
  readonly onBack: (() => void) | undefined
  readonly onPressBeside: (() => void) | undefined
  readonly content: GlassModalContent<never>
  /** Tells the layers on the screen apart. One that is opened again on its way out keeps its layer. */
  readonly layerKey: number
  readonly backHandlers: BackHandler[]
  /** Once there, the outcome stands: what follows is only the way out. */
  readonly closing: GlassModalResult | undefined
  readonly outcome: PromiseWithResolvers<GlassModalResult>
}

export class GlassModalStack {
  /** From the lowest to the top one. Every change is a new list. */
  readonly entriesProvider = atom<readonly GlassModalEntry[]>([])
  #lastLayerKey = 0

  get entries(): readonly GlassModalEntry[] {
    return store.get(this.entriesProvider)
  }

  get top(): GlassModalEntry | undefined {
    return this.entries.findLast(({ closing }) => !closing)
  }

  present<Result>(request: OverlayRequest<Result>): Promise<GlassModalResult<Result>> {
    const { id = {}, presentation = 'centered', dismissible = true } = request
    const { render, barrierColour = 'rgb(0 0 0 / 45%)', isMenu = false, isHint = false } = request
    const { holdsKeys = presentation === 'centered' } = request
    const look = {
      render: render as GlassModalEntry['render'],
      presentation,
      dismissible,
      barrierColour,
      isMenu,
      holdsKeys,
      isHint,
    }
    const found = this.#find(id)
    if (found && !found.closing) {
      this.#replace(found, { ...found, ...look, onBack: request.onBack ?? found.onBack })
      return found.outcome.promise as Promise<GlassModalResult<Result>>
    }
    if (found) this.#remove(found)

    const entry: GlassModalEntry = {
      ...look,
      id,
      onBack: request.onBack,
      onPressBeside: request.onPressBeside,
      content: this.#contentOf(id),
      // What moves by itself starts anew; every other layer turns round where it is.
      layerKey: found && presentationMs[presentation] > 0 ? found.layerKey : ++this.#lastLayerKey,
      backHandlers: [],
      closing: undefined,
      outcome: Promise.withResolvers(),
    }
    this.#set([...this.entries, entry])
    return entry.outcome.promise as Promise<GlassModalResult<Result>>
  }

  /** The first close decides the outcome. */
  close(id: unknown, value?: unknown, reason: GlassModalDismissReason = 'programmatic'): void {
    const entry = this.#find(id)
    if (!entry || entry.closing) return
    const wayOutMs = presentationMs[entry.presentation]
    if (wayOutMs === 0) {
      this.dismiss(id, { value, reason })
      return
    }
    const closing = this.#startClosing(entry, { value, reason })
    // Its layer is usually faster. Without one, such as in a hidden window, the caller still gets an answer.
    setTimeout(() => this.dismiss(id, { entry: closing }), wayOutMs)
  }

  /** Takes it away at once. With an entry given, only if it is still that one and on its way out. */
  dismiss(id: unknown, given: Partial<GlassModalResult> & { readonly entry?: GlassModalEntry } = {}): void {
    const found = this.#find(id)
    if (!found || (given.entry && (found !== given.entry || !found.closing))) return
    this.#remove(found, { value: given.value, reason: given.reason ?? 'programmatic' })
  }

  /** Whether the stack has used the press on Back. */
  handleBack(): boolean {
    const { top } = this
    // Whoever presses twice means the next one, never the page below that the first press has just uncovered.
    if (!top) return this.entries.some(({ presentation }) => !isPage(presentation))
    if (top.onBack) {
      top.onBack()
    } else if (top.dismissible) {
      const handler = top.backHandlers.at(-1)
      if (handler) handler.run()
      else this.close(top.id, undefined, 'user')
    }
    return true
  }

  /** Also one in a frame: nobody looks at the screen below. */
  get hasPage(): boolean {
    return this.#open.some(({ presentation }) => isPage(presentation) || presentation === 'framedPage')
  }

  /** Pages, and what lies on them, make way for the screen below. What has to be answered first stays. */
  leavePages(): void {
    const lowest = this.#open.findIndex(({ presentation }) => isPage(presentation))
    if (lowest >= 0) this.makeWay(lowest)
  }

  /** Everything leaves the screen below, from the top one on. Answers whether nothing had to be answered first. */
  makeWay(lowest = 0): boolean {
    for (const { id, holdsKeys, backHandlers } of this.#open.slice(lowest).reverse()) {
      const question = backHandlers.findLast(({ asksFirst }) => asksFirst)
      question?.run()
      if (question || holdsKeys) return false
      this.close(id)
    }
    return true
  }

  /** The person is to see what has happened on the screen below. */
  closeAll(): void {
    for (const { id } of [...this.entries].reverse()) this.close(id)
  }

  get #open(): readonly GlassModalEntry[] {
    return this.entries.filter(({ closing }) => !closing)
  }

  #contentOf(id: unknown): GlassModalContent<never> {
    return {
      id,
      close: (value, reason) => this.close(id, value, reason),
      leave: (value, reason = 'programmatic') => {
        const entry = this.#find(id)
        if (!entry || entry.closing) return () => {}
        const closing = this.#startClosing(entry, { value, reason })
        return () => this.dismiss(id, { entry: closing })
      },
      registerBackHandler: (run, options) => {
        const handler = { run, ...options }
        const handlers = this.#find(id)?.backHandlers ?? []
        handlers.push(handler)
        return () => {
          const index = handlers.lastIndexOf(handler)
          if (index >= 0) handlers.splice(index, 1)
        }
      },
      holdKeys: () => {
        const entry = this.#find(id)
        if (entry && !entry.holdsKeys) this.#replace(entry, { ...entry, holdsKeys: true })
      },
    }
  }

  #find(id: unknown): GlassModalEntry | undefined {
    return this.entries.find((entry) => entry.id === id)
  }

  #startClosing(entry: GlassModalEntry, closing: GlassModalResult): GlassModalEntry {
    const copy = { ...entry, closing }
    this.#replace(entry, copy)
    // Whoever opened a page goes on as soon as it is left.
    if (isPage(entry.presentation)) entry.outcome.resolve(closing)
    return copy
  }

  #replace(entry: GlassModalEntry, changed: GlassModalEntry): void {
    this.#set(this.entries.map((each) => (each === entry ? changed : each)))
  }

  #remove(
    entry: GlassModalEntry,
    result: GlassModalResult = { value: undefined, reason: 'programmatic' },
  ): void {
    this.#set(this.entries.filter((each) => each !== entry))
    entry.outcome.resolve(entry.closing ?? result)
  }

  #set(entries: readonly GlassModalEntry[]): void {
    store.set(this.entriesProvider, entries)
  }
}

export function isPage(presentation: GlassModalPresentation): boolean {
  return presentation === 'page' || presentation === 'dialogPage' || presentation === 'heroPage'
}

/** Whether one of these is a page, so that nothing of the screen below is seen. */
export function isHiddenBelow(entries: readonly GlassModalEntry[]): boolean {
  return entries.some(({ presentation, closing }) => isPage(presentation) && !closing)
}

/** The window's own stack. */
export const glassModalStack = new GlassModalStack()
export const glassModalStackProvider = glassModalStack.entriesProvider

/** Resolves once it has gone, with what it was closed with. */
export async function showGlassModal<Result = void>(
  render: OverlayRequest<Result>['render'],
  options: Omit<OverlayRequest<Result>, 'render'> = {},
): Promise<Result | undefined> {
  return (await openOverlay<Result>({ ...options, render })).value
}

/** Like `showGlassModal`, for whoever wants to know who closed it. */
export function openOverlay<Result = void>(
  request: OverlayRequest<Result>,
): Promise<GlassModalResult<Result>> {
  return glassModalStack.present(request)
}

export function dismissGlassModal(id: unknown): void {
  glassModalStack.close(id)
}

/** For the one overlay of the window that needs no name of its own. */
export const defaultGlassModalId = 'default'

export function closeGlassModal(): void {
  dismissGlassModal(defaultGlassModalId)
}

/** One on its way out can be opened again. */
export function isGlassModalOpen(id: unknown): boolean {
  return glassModalStack.entries.some((entry) => entry.id === id && !entry.closing)
}
