import { registerLayerBelow } from '../design/overlays/layers_below.ts'
import { drawMatchMarks, type MatchMarks } from './match_marks.ts'
import { keepKeyboardInPressedFields } from './pressed_fields.ts'

/**
 * Where a page stands in the window. Its size is the page's own; everything else changes only how it is drawn, so a
 * transform never lays the page out anew.
 */
export interface PagePlace {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
  /** Any CSS transform, around the page's top left corner. */
  readonly transform?: string
  /** Any `clip-path`, in the page's own pixels. */
  readonly clip?: string
  readonly opacity?: number
  /** Like `z-index`: pages below zero lie under the window's own screens. */
  readonly order?: number
}

/** The engine's element for a live page, as far as we use it. */
export interface PageElement extends HTMLElement {
  partition: string
  src: string
  back(): Promise<boolean>
  insertCSS(sheet: { readonly code: string }): Promise<void>
  reload(): void
  stop(): void
  /** The whole page as it is drawn, as a `data:` address. Of a hidden one it never comes. */
  captureVisibleRegion(options: { readonly format: 'png' }): Promise<string>
  /** Whether it plays something, heard or not. */
  getAudioState(): Promise<boolean>
  setAudioMuted(isMuted: boolean): void
}

const pictureLimitMs = 2000
/** Below everything else, the window's own screens included. */
const underneath = '-2147483648'

/**
 * The permanent home of all live pages, outside React: an element taken out of the document loses its page. Screens
 * say where a page stands and never hold it.
 */
class PageLayer {
  #home: HTMLElement | undefined
  readonly #pictures = new Map<PageElement, Promise<unknown>>()
  /** Each lies right over its page, wherever that goes. */
  readonly #marks = new Map<PageElement, SVGSVGElement>()

  open(partition: string): PageElement {
    const element = document.createElement('controlledframe') as PageElement
    element.partition = partition
    element.style.cssText =
      'position:fixed;left:0;top:0;border:0;transform-origin:0 0;contain:strict;display:none'
    this.#getHome().append(element)
    return element
  }

  /** Without a place the page is hidden; it lives on. */
  place(element: PageElement, place: PagePlace | undefined): void {
    const { style } = element
    if (!place) {
      void this.#hide(element)
      return
    }
    style.display = ''
    style.width = `${place.width}px`
    style.height = `${place.height}px`
    style.transform = `translate(${place.left}px, ${place.top}px) ${place.transform ?? ''}`
    style.clipPath = place.clip ?? ''
    style.opacity = place.opacity === undefined ? '' : String(place.opacity)
    style.zIndex = String(place.order ?? 0)
    this.#followPage(element)
  }

  /** Shows where the page has what somebody looks for, until it is told otherwise. */
  markMatches(element: PageElement, marks: MatchMarks): void {
    this.#marks.get(element)?.remove()
    this.#marks.delete(element)
    if (marks.others.length + marks.active.length === 0) return
    const picture = drawMatchMarks(marks)
    this.#marks.set(element, picture)
    this.#followPage(element)
    element.after(picture)
  }

  #followPage(element: PageElement): void {
    const picture = this.#marks.get(element)
    if (picture) picture.style.cssText = `${element.style.cssText};pointer-events:none`
  }

  /** None of a hidden page, or when it takes too long. */
  async takePicture(element: PageElement): Promise<Uint8Array<ArrayBuffer> | undefined> {
    if (element.style.display === 'none') return undefined
    const limit = new Promise<undefined>((resolve) => setTimeout(resolve, pictureLimitMs))
    const picture = Promise.race([element.captureVisibleRegion({ format: 'png' }), limit]).catch(
      () => undefined,
    )
    this.#pictures.set(element, picture)
    const address = await picture
    if (this.#pictures.get(element) === picture) this.#pictures.delete(element)
    return address ? Uint8Array.fromBase64(address.slice(address.indexOf(',') + 1)) : undefined
  }

  async #hide(element: PageElement): Promise<void> {
    const { style } = element
    const picture = this.#pictures.get(element)
    if (picture) {
      style.zIndex = underneath
      this.#followPage(element)
      await picture
      // It has got a new place meanwhile.
      if (style.zIndex !== underneath) return
    }
    style.display = 'none'
    this.#followPage(element)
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

  close(element: PageElement): void {
    this.#marks.get(element)?.remove()
    this.#marks.delete(element)
    element.remove()
  }

  #getHome(): HTMLElement {
    if (!this.#home) {
      this.#home = document.createElement('div')
      this.#home.dataset.testid = 'page-layer'
      this.#home.style.display = 'contents'
      document.body.append(this.#home)
      registerLayerBelow(this.#home)
      keepKeyboardInPressedFields()
    }
    return this.#home
  }
}

export const pageLayer = new PageLayer()
