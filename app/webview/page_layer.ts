import { pageLayerId } from '../../protocol/start_record.ts'
import { registerLayerBelow } from '../design/overlays/layers_below.ts'
import { drawInFrame } from './draw_in_frame.ts'
import type { EngineMenus } from './engine_menu.ts'
import { followPresses } from './keys_for_page.ts'
import { drawMatchMarks, type MatchMarks } from './match_marks.ts'
import styles from './page_layer.module.css'
import { keepKeyboardInPressedFields } from './pressed_fields.ts'
import { stopHearingRequests } from './protection/page_requests.ts'
import { storeCookies } from './stored_cookies.ts'
import { followFields } from './typed_ahead.ts'

/** Where a page stands in the window. Only its size is told to the page itself. */
export interface PagePlace {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
  /** Where it is drawn instead, smaller or larger: on its way to another place, or on a card. */
  readonly frame?: PageFrame | undefined
  readonly opacity?: number | undefined
  /** Like `z-index`: pages below zero lie under the window's own screens. */
  readonly order?: number | undefined
  /** It is drawn only for somebody who works with it. The person sees nothing of it. */
  readonly isUnseen?: boolean | undefined
}

/** The page fills it from the top; what is too much below or to the right is cut off. */
export interface PageFrame {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
  readonly radius?: number
  /** What is too much is missing on both sides. */
  readonly isCentred?: boolean
}

/** The engine's element for a live page, as far as we use it. */
export interface PageElement extends HTMLElement {
  partition: string
  src: string
  readonly contextMenus: EngineMenus
  /** None before its first page. */
  readonly contentWindow: Window | null
  back(): Promise<boolean>
  /** In a world of its own. Answers what it comes to in each frame. */
  executeScript(script: { readonly code: string }): Promise<readonly unknown[]>
  insertCSS(sheet: { readonly code: string }): Promise<void>
  /** Asks the person how, as a page does by itself. */
  print(): void
  reload(): void
  getZoom(): Promise<number>
  setZoom(factor: number): Promise<void>
  setZoomMode(mode: 'per-origin' | 'per-view'): Promise<void>
  stop(): void
  /** Whether it plays something, heard or not. */
  getAudioState(): Promise<boolean>
  setAudioMuted(isMuted: boolean): void
  /** Of all pages in its partition. */
  clearData(since: { readonly since: number }, kinds: Readonly<Record<string, true>>): Promise<void>
}

const workLimitMs = 2000
/** Nobody sees it, and yet the engine draws it: a page that is wholly covered gives no picture. */
const unseen = 0.003

/**
 * The permanent home of all live pages, outside React: an element taken out of the document loses its page. Screens
 * say where a page stands and never hold it.
 */
class PageLayer {
  #home: HTMLElement | undefined
  /** For which a page has to be drawn. */
  readonly #works = new Map<PageElement, Promise<unknown>>()
  readonly #coverPlaces = new WeakMap<PageElement, PagePlace | undefined>()
  readonly #hidden = new WeakSet<PageElement>()
  readonly #covers = new Map<PageElement, HTMLElement>()

  open(partition: string): PageElement {
    const element = document.createElement('controlledframe') as PageElement
    element.partition = partition
    const sheet = document.createElement('div')
    const frame = document.createElement('div')
    frame.style.display = 'none'
    sheet.append(element)
    frame.append(sheet)
    this.#getHome().append(frame)
    return this.adopt(element)
  }

  /** One that the document has brought along stands where it belongs. */
  adopt(element: PageElement): PageElement {
    this.#getHome()
    frameOf(element).className = styles.frame ?? ''
    element.style.cssText =
      'position:absolute;inset:0;border:0;width:100%;height:100%;transform-origin:0 0;contain:strict'
    return element
  }

  /** It fills its place all the same, with a page of another size. */
  drawAt({ style }: PageElement, scale: number): void {
    style.width = style.height = `${100 / scale}%`
    // The one property for it that the engine ignores while the page fills the screen.
    style.transform = scale === 1 ? '' : `scale(${scale})`
  }

  /** Without a place the page is hidden; it lives on. */
  place(element: PageElement, place: PagePlace | undefined): void {
    const frame = frameOf(element)
    // It lies over the window, and for a moment the engine gives it every press, whatever its style says.
    if (place?.isUnseen && frame.style.display === 'none') this.drawAnew(element)
    if (place) drawInFrame(frame, place)
    else void this.#hide(element, frame)
    if (place && !place.isUnseen) this.#hidden.delete(element)
    else this.#hidden.add(element)
    setReachable(element, !place?.isUnseen)
  }

  /** A page that nobody sees may still be drawn, and would take the keyboard. */
  isHiddenPage(element: EventTarget | null): element is PageElement {
    return this.#hidden.has(element as PageElement)
  }

  /** Also while the page is hidden, since something else may stand in its place. */
  placeCover(element: PageElement, place: PagePlace | undefined): void {
    if (place === this.#coverPlaces.get(element)) return
    this.#coverPlaces.set(element, place)
    this.#drawCover(element)
  }

  /** Lays an element with one child over a page and what may stand in its place. */
  cover(element: PageElement, cover: HTMLElement | undefined): void {
    if (cover === this.#covers.get(element)) return
    this.#covers.get(element)?.remove()
    this.#covers.delete(element)
    if (!cover) return
    this.#covers.set(element, cover)
    this.#drawCover(element)
    this.#getHome().append(cover)
  }

  #drawCover(element: PageElement): void {
    const cover = this.#covers.get(element)
    if (!cover) return
    const place = this.#coverPlaces.get(element)
    const wasInert = cover.inert
    // On its way or on a card, nobody presses anything in it.
    cover.inert = !place || place.frame !== undefined
    if (place) drawInFrame(cover, { ...place, order: (place.order ?? 0) + 1 })
    else cover.style.display = 'none'
    if (wasInert && !cover.inert) this.focusCover(element)
  }

  /** Answers whether the page has one that can take the keyboard. */
  focusCover(element: PageElement): boolean {
    const target = this.#covers.get(element)?.querySelector<HTMLElement>('[data-autofocus]')
    target?.focus()
    return !!target
  }

  /**
   * A page that stands still before the person has first seen it can get every press, whatever lies over it, until the
   * engine has to draw it anew. Out of sight for a moment, it hears nothing of that, as it would when hidden.
   */
  drawAnew({ style }: PageElement): void {
    style.translate = '-200vw'
    // The next frame is the one without it.
    requestAnimationFrame(() => requestAnimationFrame(() => style.removeProperty('translate')))
  }

  setInert(element: PageElement, isInert: boolean): void {
    frameOf(element).inert = isInert
  }

  /** Nobody can step into a page with the keyboard while another view of it is in front. */
  setReplaced(element: PageElement, isReplaced: boolean): void {
    const sheet = element.parentElement as HTMLElement
    sheet.inert = isReplaced
  }

  /** Shows where the page has what somebody looks for, until it is told otherwise. */
  markMatches(element: PageElement, marks: MatchMarks): void {
    element.nextElementSibling?.remove()
    if (marks.others.length + marks.active.length > 0) element.after(drawMatchMarks(marks))
  }

  /** None of a hidden page, or when it takes too long. */
  async takePicture<Picture>(
    element: PageElement,
    take: () => Promise<Picture>,
  ): Promise<Picture | undefined> {
    if (frameOf(element).style.display === 'none') return undefined
    return this.keepDrawn(element, take())
  }

  /** Though the page may be hidden meanwhile. Nothing when it takes too long. */
  async keepDrawn<Result>(element: PageElement, work: Promise<Result>): Promise<Result | undefined> {
    const limit = new Promise<undefined>((resolve) => setTimeout(resolve, workLimitMs))
    const result = Promise.race([work, limit]).catch(() => undefined)
    const all = Promise.all([this.#works.get(element), result])
    this.#works.set(element, all)
    await result
    void all.then(() => {
      if (this.#works.get(element) === all) this.#works.delete(element)
    })
    return result
  }

  /** Whatever the page does, the person sees this picture of it until the answer is called. */
  async holdStill(element: PageElement, picture: string): Promise<() => void> {
    const still = new Image()
    still.src = picture
    await still.decode()
    still.style.cssText = `position:absolute;inset:0;width:100%;height:100%;pointer-events:none;opacity:${1 - unseen}`
    frameOf(element).append(still)
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
    return () => still.remove()
  }

  async #hide(element: PageElement, frame: HTMLElement): Promise<void> {
    const work = this.#works.get(element)
    if (work) {
      // In its own size: a page on a card gives a picture that is sharp there and nowhere else.
      const place = { left: 0, top: 0, ...sizeOfPage(element), opacity: unseen }
      drawInFrame(frame, place)
      frame.style.pointerEvents = 'none'
      await work
      // It has got a new place meanwhile.
      if (frame.style.opacity !== String(unseen)) return
    }
    frame.style.display = 'none'
  }

  /**
   * Sheets put in this way are no part of the page's own; a later one wins over those before. The root's padding may
   * be the page's own, its border hardly ever is.
   */
  pad(element: PageElement, bottom: number): void {
    const code = `html { border-bottom: ${bottom}px solid transparent !important }`
    // Between two documents there is none to take it.
    element.insertCSS({ code }).catch(() => {})
  }

  /** Two fingers on a page would enlarge our whole window. Without it they reach our scripts in the page. */
  takePinches(element: PageElement): void {
    if (navigator.maxTouchPoints === 0) return
    element.insertCSS({ code: 'html { touch-action: pan-x pan-y !important }' }).catch(() => {})
  }

  setDeaf(isDeaf: boolean): void {
    this.#getHome().style.pointerEvents = isDeaf ? 'none' : ''
  }

  close(element: PageElement): void {
    stopHearingRequests(element)
    this.cover(element, undefined)
    void storeCookies(element)
    frameOf(element).remove()
  }

  #getHome(): HTMLElement {
    if (!this.#home) {
      const brought = document.getElementById(pageLayerId)
      this.#home = brought ?? document.createElement('div')
      this.#home.dataset.testid = 'page-layer'
      this.#home.style.display = 'contents'
      if (!brought) document.body.append(this.#home)
      registerLayerBelow(this.#home)
      keepKeyboardInPressedFields()
      followFields()
      followPresses()
    }
    return this.#home
  }
}

/** Whoever steps through the window with the keyboard must not get to a page that they don't see. */
function setReachable(element: PageElement, isReachable: boolean): void {
  if (isReachable !== element.hasAttribute('tabindex')) return
  // Losing the attribute, it would lose the keyboard too, which it may have been given a moment ago.
  const hasKeyboard = document.activeElement === element
  if (isReachable) element.removeAttribute('tabindex')
  else element.tabIndex = -1
  if (isReachable && hasKeyboard) element.focus()
}

let deafeningCount = 0

/** Pages get no pointer until the answer is called: it belongs to something that moves over them. */
export function makePagesDeaf(): () => void {
  pageLayer.setDeaf(++deafeningCount > 0)
  let isOver = false
  return () => {
    if (!isOver) pageLayer.setDeaf(--deafeningCount > 0)
    isOver = true
  }
}

function sizeOfPage(element: PageElement): { readonly width: number; readonly height: number } {
  const { width, height } = (element.parentElement as HTMLElement).style
  return { width: Number.parseFloat(width), height: Number.parseFloat(height) }
}

/** A frame of its own around each page cuts it to a card's shape. A `clip-path` would halve the frame rate. */
function frameOf(element: PageElement): HTMLElement {
  return element.parentElement?.parentElement as HTMLElement
}

export const pageLayer = new PageLayer()
