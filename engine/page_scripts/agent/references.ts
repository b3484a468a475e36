const elements = new Map<string, WeakRef<Element>>()
const references = new WeakMap<Element, string>()
const whenSeen = new WeakMap<Element, string>()
let documentMark = ''

/** The engine counts documents over all pages, so that no later one can take over a reference. */
export function beginReferences(documentNumber: number): string {
  documentMark ||= `d${documentNumber}`
  return documentMark
}

/** The same for as long as the element lives. `name` is what the assistant is told of it. */
export function referenceOf(element: Element, name: string): string {
  whenSeen.set(element, identityOf(element, name))
  const known = references.get(element)
  if (known) return known
  const reference = `${documentMark}e${elements.size + 1}`
  elements.set(reference, new WeakRef(element))
  references.set(element, reference)
  return reference
}

/** None when it has left the page, whatever stands in its place now. */
export function referredElement(reference: string): Element | undefined {
  const element = elements.get(reference)?.deref()
  return element?.isConnected ? element : undefined
}

/** Long lists fill the elements that have left the sight with other entries. */
export function isAsSeen(element: Element, name: string): boolean {
  return whenSeen.get(element) === identityOf(element, name)
}

const entry = 'tr, li, [role="row"], [role="listitem"], [role="option"], [role="article"]'
const beginning = 40

/** The buttons of all entries may bear one name, so what their entry begins with counts too. */
function identityOf(element: Element, name: string): string {
  const text = element.closest(entry)?.textContent ?? ''
  return `${name}\n${text
    .slice(0, 10 * beginning)
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, beginning)}`
}
