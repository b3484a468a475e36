/**
 * A translated page still says what its author wrote to whoever reads it for an article, a chat or a notebook. The scripts
 * of a page are built apart and share nothing but this name.
 */
const name = 'vexlanOriginalOf'

type OriginalOf = (node: Text) => string

const shared = globalThis as unknown as Record<string, OriginalOf>

export function offerOriginals(originalOf: OriginalOf): void {
  Object.defineProperty(globalThis, name, { value: originalOf, configurable: true })
}

/** The page can put elements under any name, but own none. */
const offered = () => (Object.hasOwn(shared, name) ? shared[name] : undefined)

/** What the author wrote there: a page comes back in its own language. */
export function originalTextOf(element: Element): string {
  const originalOf = offered()
  if (!originalOf) return element.textContent
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  let text = ''
  while (texts.nextNode()) text += originalOf(texts.currentNode as Text)
  return text
}

/** Puts the page's own words into a fresh copy of it. */
export function restoreOriginals(page: Node, copy: Node): void {
  const originalOf = offered()
  if (!originalOf) return
  const [shown, copied] = [page, copy].map((root) => document.createTreeWalker(root, NodeFilter.SHOW_TEXT))
  while (shown?.nextNode() && copied?.nextNode()) {
    const text = originalOf(shown.currentNode as Text)
    if ((copied.currentNode as Text).data !== text) (copied.currentNode as Text).data = text
  }
}
