import { readLoad } from './document_load.ts'
import { isFormField } from './form_fields.ts'

/** Fields that the parser has put into the page. */
const parsed = new WeakSet<Node>()

/** Only there does anybody ask: the engine fills in again what stood in the document before. */
export function isLoadedAgain(): boolean {
  return ['back_forward', 'reload'].includes(readLoad()?.type ?? '')
}

export function isDrawnByScripts(field: HTMLElement): boolean {
  return !parsed.has(field)
}

/** The parser adds each element by itself, scripts add whole trees. */
function noteParsed(changes: readonly MutationRecord[]): void {
  for (const { addedNodes } of changes)
    for (const node of addedNodes) if (node instanceof Element && isFormField(node)) parsed.add(node)
}

if (isLoadedAgain()) {
  const parser = new MutationObserver(noteParsed)
  parser.observe(document, { childList: true, subtree: true })
  const end = () => {
    noteParsed(parser.takeRecords())
    parser.disconnect()
  }
  document.addEventListener('readystatechange', end, { once: true })
}
