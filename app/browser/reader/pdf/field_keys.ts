import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { EventBus, PDFPageView, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs'
import { pagesToFill } from './pdf_fields.ts'

interface FilledDocument {
  readonly document: PDFDocumentProxy
  readonly viewer: PDFViewer
  readonly eventBus: EventBus
  readonly goToPage: (page: number) => void
  readonly signal: AbortSignal
}

/** Where somebody writes. */
export interface FieldInHand {
  /** From zero. */
  readonly page: number
  readonly id: string
  readonly marked: readonly [number, number] | undefined
}

interface FieldKeys {
  readonly field: HTMLElement | undefined
  readonly inHand: FieldInHand | undefined
}

const isField = ':is(input, textarea, select:not([tabindex="-1"])):enabled'

/**
 * Tab goes on from field to field in the document's order, also to pages that aren't drawn yet. Whoever comes back to the
 * document goes on in the field that they left.
 */
export function followFieldKeys(
  { document, viewer, eventBus, goToPage, signal }: FilledDocument,
  left: FieldInHand | undefined,
): FieldKeys {
  const { container } = viewer
  let field: HTMLElement | undefined
  const follow = ({ target }: Event) => {
    field = target instanceof HTMLElement && target.matches(isField) ? target : undefined
  }
  container.addEventListener('focusin', follow, { signal })
  const goOnIn = ({ id, marked }: FieldInHand, layer: HTMLElement) => {
    const found = layer.querySelector<HTMLElement>(`[data-element-id="${CSS.escape(id)}"]${isField}`)
    if (!found) return
    field = found
    if (globalThis.document.activeElement === container) found.focus({ preventScroll: true })
    if (marked && found instanceof HTMLInputElement) found.setSelectionRange(...marked)
    if (marked && found instanceof HTMLTextAreaElement) found.setSelectionRange(...marked)
  }
  let pages: readonly number[] = []
  let wanted: { readonly page: number; readonly isForward: boolean } | undefined
  const enterWanted = () => {
    if (!wanted) return
    const { page, isForward } = wanted
    const view: PDFPageView | undefined = viewer.getPageView(page)
    const fields = [...(view?.div.querySelectorAll<HTMLElement>(isField) ?? [])]
    const next = isForward ? fields[0] : fields.at(-1)
    if (next) wanted = undefined
    next?.focus()
  }
  eventBus.on('annotationlayerrendered', ({ source }: { readonly source: PDFPageView }) => {
    const { div } = source.annotationLayer ?? {}
    if (div) arrange(div)
    if (div && left && source.id === left.page + 1) {
      goOnIn(left, div)
      left = undefined
    }
    enterWanted()
  })
  const learnPages = async () => {
    pages = await pagesToFill(document)
  }
  container.addEventListener('focusin', () => void learnPages().catch(() => {}), { once: true, signal })
  const goOn = (event: KeyboardEvent) => {
    wanted = undefined
    const { target, shiftKey } = event
    if (event.key !== 'Tab' || !(target instanceof Element) || !target.matches(isField)) return
    const fields = [...container.querySelectorAll(isField)]
    const here = pageOf(target)
    const next = fields[fields.indexOf(target) + (shiftKey ? -1 : 1)]
    const nextPage = shiftKey ? pages.findLast((page) => page < here) : pages.find((page) => page > here)
    const isDrawn = next && (pageOf(next) === here || pageOf(next) === nextPage)
    if (nextPage === undefined || isDrawn) return
    event.preventDefault()
    wanted = { page: nextPage, isForward: !shiftKey }
    goToPage(nextPage)
    enterWanted()
  }
  container.addEventListener('keydown', goOn, { signal })
  return {
    get field() {
      return field?.isConnected ? field : undefined
    },
    get inHand() {
      return field ? placeOf(field) : left
    },
  }
}

function placeOf(field: HTMLElement): FieldInHand | undefined {
  const { elementId: id } = field.dataset
  const { selectionStart: start, selectionEnd: end } = field as Partial<HTMLInputElement>
  const marked = typeof start === 'number' && typeof end === 'number' ? ([start, end] as const) : undefined
  return id === undefined ? undefined : { page: pageOf(field), id, marked }
}

/** From zero. */
function pageOf(field: Element): number {
  return Number(field.closest<HTMLElement>('.page')?.dataset.pageNumber) - 1
}

function arrange(layer: HTMLElement): void {
  const fields = layer.querySelectorAll<HTMLInputElement>(isField)
  // Moved, a field would lose the keyboard.
  if (fields.length === 0 || layer.contains(globalThis.document.activeElement)) return
  for (const field of fields) {
    // The engine would offer what was entered in the fields of others.
    field.autocomplete = 'off'
    field.spellcheck = false
    // It says how a date is written.
    if ('placeholder' in field) field.placeholder = field.title
    // The canvas has the border, and for some a round one.
    const box = field.parentElement
    if (box?.querySelector('canvas')) box.style.borderColor = 'transparent'
  }
  // The library has its own idea of the order.
  const depth = (part: Element) => Number((part as HTMLElement).style.zIndex)
  layer.append(...[...layer.children].sort((one, other) => depth(one) - depth(other)))
}
