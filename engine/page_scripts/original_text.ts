/**
 * A translated page still says what its author wrote to whoever reads it for a chat or a notebook. The scripts of a page are
 * built apart and share nothing but this name.
 */
const name = 'vexlanTranslation'

interface SharedTranslation {
  readonly originalOf: (node: Text) => string
  /** Of a field, a button or an option; nothing where the attribute shows no words. */
  readonly originalLabelOf: (element: Element, attribute: string) => string | undefined
  /** For who reads this text of the page elsewhere: all of it is translated, wherever it stands. */
  readonly want: (text: string) => void
}

const shared = globalThis as unknown as Record<string, SharedTranslation>

export function offerTranslation(translation: SharedTranslation): void {
  Object.defineProperty(globalThis, name, { value: translation, configurable: true })
}

/** The page can put elements under any name, but own none. */
const offered = () => (Object.hasOwn(shared, name) ? shared[name] : undefined)

export function wantTranslated(text: string): void {
  offered()?.want(text)
}

export function originalOf(node: Text): string {
  return offered()?.originalOf(node) ?? node.data
}

/** What the author wrote into an empty field, or as an entry of a list. */
export function originalLabelOf(element: Element, attribute: 'placeholder' | 'label'): string {
  const label = offered()?.originalLabelOf(element, attribute)
  return label ?? (element as HTMLInputElement & HTMLOptionElement)[attribute] ?? ''
}

/** What the author wrote there: a page comes back in its own language. */
export function originalTextOf(element: Element): string {
  const translation = offered()
  if (!translation) return element.textContent
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  let text = ''
  while (texts.nextNode()) text += translation.originalOf(texts.currentNode as Text)
  return text
}

/** Puts the page's own words into a fresh copy of it. Where there were others, it answers how these come back. */
export function restoreOriginals(page: Node, copy: Node): (() => void) | undefined {
  const translation = offered()
  if (!translation) return undefined
  const [shown, copied] = [page, copy].map((root) => document.createTreeWalker(root, NodeFilter.SHOW_TEXT))
  const translated: (readonly [Text, string])[] = []
  while (shown?.nextNode() && copied?.nextNode()) {
    const text = translation.originalOf(shown.currentNode as Text)
    const node = copied.currentNode as Text
    if (node.data === text) continue
    translated.push([node, node.data])
    node.data = text
  }
  if (translated.length === 0) return undefined
  return () => {
    for (const [node, text] of translated) node.data = text
  }
}
