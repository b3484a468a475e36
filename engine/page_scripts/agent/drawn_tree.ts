const closedRoots = new WeakMap<Element, ShadowRoot>()
const asked = new WeakSet<Element>()

/** The engine has found what the page hides from scripts. */
export function noteClosedRoot(host: Element, root: ShadowRoot): void {
  closedRoots.set(host, root)
}

const roots = new Set<WeakRef<ShadowRoot>>()
const isKnown = new WeakSet<ShadowRoot>()

export function shadowOf(element: Element): ShadowRoot | undefined {
  const root = element.shadowRoot ?? closedRoots.get(element)
  if (root && !isKnown.has(root)) {
    isKnown.add(root)
    roots.add(new WeakRef(root))
  }
  return root
}

/** All that have been seen in the page so far. */
export function* knownRoots(): Iterable<ShadowRoot> {
  for (const reference of roots) {
    const root = reference.deref()
    if (root) yield root
    else roots.delete(reference)
  }
}

/** As drawn: what a component shows in the place of its own children, and these where it has put them. */
export function drawnChildren(node: Element | ShadowRoot): Iterable<Node> {
  const shadow = node instanceof Element ? shadowOf(node) : undefined
  if (shadow) return shadow.childNodes
  const assigned = node instanceof HTMLSlotElement ? node.assignedNodes() : []
  return assigned.length > 0 ? assigned : node.childNodes
}

/** The innermost element at a point, also within components. */
export function elementAt(x: number, y: number): Element | undefined {
  let found = document.elementFromPoint(x, y)
  while (found) {
    const inner: Element | null | undefined = shadowOf(found)?.elementFromPoint(x, y)
    if (!inner || inner === found) return found
    found = inner
  }
  return undefined
}

/** The element that has the keyboard, also within components. */
export function focusedElement(): Element | undefined {
  let focused = document.activeElement
  while (focused) {
    const inner = shadowOf(focused)?.activeElement
    if (!inner) break
    focused = inner
  }
  return focused ?? undefined
}

const mostHosts = 300
/** Only these and elements with names of their own can have such a root. */
const possibleHosts = new Set(
  'ARTICLE ASIDE BLOCKQUOTE BODY DIV FOOTER H1 H2 H3 H4 H5 H6 HEADER MAIN NAV P SECTION SPAN'.split(' '),
)

/** Whether an element may show something that only the engine can see. Each is told once. */
function mayHideRoot(element: Element): boolean {
  if (element.shadowRoot || asked.has(element)) return false
  if (element.localName.includes('-')) return true
  return element.childNodes.length === 0 && possibleHosts.has(element.tagName)
}

let suspects: Element[] = []

export function suspectRoot(element: Element): void {
  if (suspects.length >= mostHosts || !mayHideRoot(element)) return
  asked.add(element)
  suspects.push(element)
}

export function countSuspects(): number {
  return suspects.length
}

export function takeSuspects(): Element[] {
  const taken = suspects
  suspects = []
  return taken
}
