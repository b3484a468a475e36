import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { EventBus, PDFPageView, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs'
import { pagesToFill } from './pdf_form.ts'

interface FilledDocument {
  readonly document: PDFDocumentProxy
  readonly viewer: PDFViewer
  readonly eventBus: EventBus
  readonly goToPage: (page: number) => void
  readonly signal: AbortSignal
}

const isField = ':is(input, textarea, select):enabled'

/** Tab goes on from field to field in the document's order, also to pages that aren't drawn yet. */
export function followFieldKeys({ document, viewer, eventBus, goToPage, signal }: FilledDocument): void {
  const { container } = viewer
  let pages: readonly number[] = []
  let wanted: { readonly page: number; readonly isForward: boolean } | undefined
  const enterWanted = () => {
    if (!wanted) return
    const { page, isForward } = wanted
    const view: PDFPageView | undefined = viewer.getPageView(page)
    const fields = [...(view?.div.querySelectorAll<HTMLElement>(isField) ?? [])]
    const field = isForward ? fields[0] : fields.at(-1)
    if (field) wanted = undefined
    field?.focus()
  }
  eventBus.on('annotationlayerrendered', ({ source }: { readonly source: PDFPageView }) => {
    const { div } = source.annotationLayer ?? {}
    if (div) arrange(div)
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
