/**
 * Elsewhere, what an extension puts into a page keeps its styles, however strict the page is. Our engine holds them to
 * the page's policy, so they get in as objects, which no policy refuses. All of it happens in the extension's own world:
 * the page's own markup stays as refused as it was.
 */

interface Adopted {
  readonly sheet: CSSStyleSheet
  readonly root: Document | ShadowRoot
  text: string
}

type Method = (this: unknown, ...values: unknown[]) => unknown

const adopted = new Map<HTMLStyleElement, Adopted>()
/** Also closed ones. */
const shadowRoots = new WeakMap<Element, ShadowRoot>()
/** What has to be looked at: with the first shadow root that is any element. */
let concerned = 'style, [style]'
/** Known as soon as the extension has one: asking earlier would count as a breach of the policy. */
const refuses: { attributes?: boolean; elements?: boolean } = {}
/** Pages that let one in let the other in too, but for very few. */
const isLenient = () => refuses.attributes === false || refuses.elements === false

const { setAttribute } = Element.prototype
const sheetOf = Object.getOwnPropertyDescriptor(HTMLStyleElement.prototype, 'sheet')?.get as Method

const changes = new MutationObserver(() => {
  for (const [element, known] of adopted) {
    const { sheet, root } = known
    if (element.getRootNode() === root) fill(element, known)
    else {
      root.adoptedStyleSheets = root.adoptedStyleSheets.filter((each) => each !== sheet)
      adopted.delete(element)
    }
  }
})

function fill({ textContent }: HTMLStyleElement, known: Adopted): void {
  // Else rules that a script has added to the sheet itself would go.
  if (known.text === textContent) return
  known.text = textContent
  known.sheet.replaceSync(textContent)
}

function admitElement(element: HTMLStyleElement): void {
  if (!/^(text\/css)?$/i.test(element.type) || adopted.has(element)) return
  refuses.elements ??= sheetOf.call(element) === null
  if (!refuses.elements) return
  const root = element.getRootNode() as Document | ShadowRoot
  const known = { sheet: new CSSStyleSheet({ media: element.media }), root, text: '' }
  adopted.set(element, known)
  fill(element, known)
  root.adoptedStyleSheets = [...root.adoptedStyleSheets, known.sheet]
  changes.observe(element, { childList: true, characterData: true, subtree: true })
  changes.observe(element.parentNode as Node, { childList: true })
}

function refusesAttributes(): boolean {
  if (refuses.attributes === undefined) {
    const tried = document.createElement('p')
    setAttribute.call(tried, 'style', 'top: 0')
    refuses.attributes = tried.style.length === 0
  }
  return refuses.attributes
}

/** Looks through what the extension has just put into the page. */
function admit(place: Element | ShadowRoot): void {
  for (const element of [
    ...(place instanceof Element ? [place] : []),
    ...place.querySelectorAll(concerned),
  ]) {
    const { style } = element as HTMLElement
    const text = element.getAttribute('style')
    if (text && style?.length === 0 && refusesAttributes()) style.cssText = text
    if (element instanceof HTMLStyleElement) admitElement(element)
    const root = shadowRoots.get(element)
    if (root) admit(root)
  }
}

/** Around a method, or what happens when a property is set. */
function wrap(place: object, name: string, around: (native: Method) => Method): void {
  const known = Object.getOwnPropertyDescriptor(place, name)
  const part = known?.set ? 'set' : 'value'
  if (known) Object.defineProperty(place, name, { ...known, [part]: around(known[part]) })
}

/** What was in the page before is the page's own. */
const inserting = (native: Method): Method =>
  function (...values) {
    if (isLenient()) return native.apply(this, values)
    const added = values
      .filter((value) => value instanceof Node && !value.isConnected)
      .flatMap((node) => (node instanceof DocumentFragment ? [...node.children] : [node]))
    const answer = native.apply(this, values)
    for (const node of added) if (node instanceof Element && node.isConnected) admit(node)
    return answer
  }

/** The nodes that come of markup are new in any case. */
const parsing =
  (placeOf: (target: Element, position: unknown) => Element | ShadowRoot | null) =>
  (native: Method): Method =>
    function (...values) {
      const place = isLenient() ? null : placeOf(this as Element, values[0])
      const before = new Set(place?.children)
      const answer = native.apply(this, values)
      if (place?.isConnected) for (const node of place.children) if (!before.has(node)) admit(node)
      return answer
    }

export function admitStyles(): void {
  const insertions =
    'appendChild insertBefore replaceChild append prepend replaceChildren before after replaceWith insertAdjacentElement'
  for (const { prototype } of [Node, Element, Document, DocumentFragment, CharacterData])
    for (const name of insertions.split(' ')) wrap(prototype, name, inserting)
  const within = parsing((target) => target)
  for (const { prototype } of [Element, ShadowRoot])
    for (const name of ['innerHTML', 'setHTMLUnsafe']) wrap(prototype, name, within)
  const around = (target: Element) => target.parentElement ?? (target.getRootNode() as ShadowRoot)
  wrap(Element.prototype, 'outerHTML', parsing(around))
  wrap(
    Element.prototype,
    'insertAdjacentHTML',
    parsing((target, position) =>
      /^(afterbegin|beforeend)$/i.test(String(position)) ? target : around(target),
    ),
  )
  wrap(
    Element.prototype,
    'setAttribute',
    (native) =>
      function (...values) {
        native.apply(this, values)
        const { style } = this as HTMLElement
        if (style && /^style$/i.test(String(values[0])) && refusesAttributes())
          style.cssText = String(values[1])
      },
  )
  wrap(
    Element.prototype,
    'attachShadow',
    (native) =>
      function (...values) {
        const root = native.apply(this, values) as ShadowRoot
        shadowRoots.set(this as Element, root)
        concerned = '*'
        return root
      },
  )
  Object.defineProperty(HTMLStyleElement.prototype, 'sheet', {
    configurable: true,
    enumerable: true,
    get(this: HTMLStyleElement) {
      return sheetOf.call(this) ?? adopted.get(this)?.sheet ?? null
    },
  })
}
