import type { KeyForTab } from '../../protocol/page_reports.ts'
import type { PageFrame } from '../../protocol/page_world.ts'
import {
  areKeysKept,
  forgetEarlierKeys,
  forgetKeptKeys,
  keepForPage,
  keepKeyForPage,
  pressKeptKeys,
  untilJustTyped,
} from './keys_for_page.ts'
import { type PageElement, pageLayer } from './page_layer.ts'
import { typeAhead } from './typed_ahead.ts'

/** The engine takes some milliseconds to bring the keyboard to a page, and more on a busy machine. */
const arrivesWithinMs = 1000

/** A tab that slept gets its page anew. */
const comesWithinMs = 5000

/** A page that hangs doesn't say that it has lost it. */
const lostWithinMs = 300

/** The last one that had the keyboard. */
let latest: PageKeyboard | undefined
/** The one that gets it next. */
let awaited: PageKeyboard | undefined
/** For which keys are kept, if there are any. */
let recipient: PageKeyboard | undefined
/** Ends when a page is told to take it. */
let nextGiven = Promise.withResolvers<void>()

/**
 * A page that isn't there yet, or hangs, swallows every key, and with them those that would close its tab or load it
 * anew. Until it can hear them, the window keeps the keyboard for it.
 */
export class PageKeyboard {
  readonly #element: PageElement
  #isHearing = false
  /** Until its first page can be seen, the engine drops every key that comes there. */
  hasBegun = false
  readonly #untilBegun: (isThere: boolean) => Promise<unknown>
  #turn: Promise<unknown> | undefined
  /** The one in which the person was typing or pressing. */
  #usedFrame: PageFrame | undefined
  readonly #returnTo: (frame: PageFrame, mayBeUsed: boolean) => void
  /** The engine may take it from the frame once more, after the frame has got it back. */
  #settledAtMs = 0
  #isOnItsWayUntilMs = 0
  /** From the moment in which it gets the keyboard until it says that it has lost it. */
  #isHeld = false
  #loss = Promise.withResolvers<void>()

  /** `returnTo` gives a frame of the page what it has lost, unless another one may be used, and is. */
  constructor(
    element: PageElement,
    untilBegun: (isThere: boolean) => Promise<unknown>,
    returnTo: (frame: PageFrame, mayBeUsed: boolean) => void,
  ) {
    this.#element = element
    this.#untilBegun = untilBegun
    this.#returnTo = returnTo
    // The engine gives it to the main frame, whoever had it, unless a press brings it back. Layers that close over a page
    // call this as well.
    const { focus } = element
    element.focus = (options) => {
      const hadKeyboard = document.activeElement === element && !document.hasFocus()
      if (document.activeElement !== element) this.#isOnItsWayUntilMs = performance.now() + arrivesWithinMs
      focus.call(element, options)
      if (hadKeyboard || this.#usedFrame?.isMainFrame !== false) return
      this.#settledAtMs = performance.now() + arrivesWithinMs
      returnTo(this.#usedFrame, false)
    }
    element.addEventListener('focus', () => {
      latest = this
      this.#isHeld = true
    })
    // Nobody can press it or step into it then.
    element.inert = true
    // What is typed before the page has the keyboard comes to its element, and would be lost.
    element.addEventListener('keydown', (event) => {
      if (performance.now() < this.#isOnItsWayUntilMs && keepForPage(event)) pressKeptKeys()
    })
  }

  give(): void {
    if (recipient !== this) forgetEarlierKeys()
    recipient = this
    nextGiven.resolve()
    nextGiven = Promise.withResolvers()
    if (this.#turn || (this.hasBegun && !this.#isHearing)) {
      this.#keep()
      return
    }
    const turns: Promise<unknown>[] = []
    if (!this.hasBegun) turns.push(this.#untilBegun(this.#isHearing))
    // Another page passes on what was typed there after the key that leads here.
    if (latest && latest !== this && latest.#isHeld) turns.push(latest.#untilLost())
    if (turns.length > 0 || areKeysKept()) {
      void this.giveAfter(Promise.all(turns))
      return
    }
    // A press on the window has taken it, and to the document the page still has it: focusing would do nothing.
    if (document.activeElement === this.#element && document.hasFocus()) this.#element.blur()
    awaited = undefined
    this.#element.focus()
  }

  /** The page takes the next keys for those of another tab until it loses the keyboard, and yet it stays in front. */
  giveBack(): void {
    if (document.activeElement !== this.#element) return
    void this.giveAfter(this.#untilLost())
  }

  /** Something in the page is still to be chosen for what is typed. */
  giveWhen(ready: Promise<unknown>): void {
    if (document.activeElement === this.#element && !document.hasFocus()) return
    const limit = new Promise((resolve) => setTimeout(resolve, arrivesWithinMs))
    void this.giveAfter(Promise.race([ready, limit]))
  }

  /** What is typed until then is for the page as it will be. */
  async giveAfter(turn: Promise<unknown>): Promise<void> {
    const keepKey = (event: KeyboardEvent) => {
      // Whoever has gone on elsewhere may have a use for them there.
      const isInFront = awaited === this && !pageLayer.isHiddenPage(this.#element)
      if (isInFront && event.target === document.body) keepForPage(event)
    }
    this.#turn = turn
    this.#keep()
    addEventListener('keydown', keepKey, { capture: true })
    await turn
    await untilJustTyped()
    removeEventListener('keydown', keepKey, { capture: true })
    if (this.#turn !== turn) return
    this.#turn = undefined
    this.#giveWaitedFor()
  }

  /** None while the person has only looked at the page. */
  get usedFrame(): PageFrame | undefined {
    return this.#usedFrame
  }

  noteUsedBy(frame: PageFrame): void {
    this.#usedFrame = frame
  }

  noteLostBy(frame: PageFrame): void {
    this.#isHeld = false
    this.#loss.resolve()
    // A page that stood still, as during an alert, has only now heard of both.
    if (frame.frameId !== this.#usedFrame?.frameId || performance.now() > this.#settledAtMs) return
    this.#settledAtMs = 0
    this.#returnTo(frame, true)
  }

  follow(isHearing: boolean): void {
    if (isHearing === this.#isHearing) return
    this.#isHearing = isHearing
    if (!isHearing && document.activeElement === this.#element) this.#keep()
    this.#element.inert = !isHearing
    this.#giveWaitedFor()
  }

  /** Nothing may keep a closed page in memory. */
  close(): void {
    if (latest === this) latest = undefined
    if (awaited === this) awaited = undefined
    if (recipient === this) recipient = undefined
  }

  #giveWaitedFor(): void {
    if (!this.#isHearing || awaited !== this || this.#turn) return
    const { activeElement } = document
    // The engine may only now have brought it to the page that was left, which has lost it since.
    const isLate = latest !== undefined && activeElement === latest.#element && !latest.#isHeld
    const isFree = activeElement === document.body || activeElement === this.#element || isLate
    if (isFree && !this.hasBegun) {
      this.give()
      return
    }
    awaited = undefined
    if (isFree && activeElement !== this.#element) this.#element.focus()
    // Who has taken it meanwhile goes on with it.
    if (document.activeElement === this.#element) pressKeptKeys()
    else forgetKeptKeys()
  }

  #keep(): void {
    awaited = this
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }

  #untilLost(): Promise<unknown> {
    this.#loss = Promise.withResolvers()
    const limit = new Promise((resolve) => setTimeout(resolve, lostWithinMs))
    return Promise.race([this.#loss.promise, limit]).then(() => {
      this.#isHeld = false
    })
  }
}

/**
 * Nothing has the keyboard while another tab or page is on its way to the front. What is typed until then is for that one.
 * `arrival` says whether there is a page to take it.
 */
export async function keepKeysUntil(arrival: Promise<boolean>): Promise<void> {
  const given = nextGiven.promise
  const keepKey = (event: KeyboardEvent) => {
    const { target, key } = event
    // The tab that was pressed may still have it, and has no use for letters.
    const isOnBar = target instanceof Element && target.matches('[data-bars] :not(input, textarea)')
    if (target === document.body || (isOnBar && key.length === 1)) keepForPage(event)
  }
  addEventListener('keydown', keepKey, { capture: true })
  const limit = new Promise((resolve) => setTimeout(resolve, comesWithinMs))
  const hasPage = await arrival.catch(() => false)
  if (hasPage) await Promise.race([given, limit])
  removeEventListener('keydown', keepKey, { capture: true })
  if (awaited) return
  if (hasPage && document.activeElement?.localName === 'controlledframe') pressKeptKeys()
  else forgetKeptKeys()
}

/** For what was typed after a key that leads to another tab, where a page or a field may have the keyboard. */
export function typeIntoTab(key: KeyForTab): void {
  const hasPage = document.activeElement?.localName === 'controlledframe'
  if (awaited || hasPage) keepKeyForPage(key)
  else typeAhead({ ...key, isShortcut: false })
  if (!awaited) pressKeptKeys()
}
