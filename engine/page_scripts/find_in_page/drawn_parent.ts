/** What the element is drawn in: inside a component, that is the component's own part around it. */
export function drawnParentOf(element: Element | Text): Element | null {
  if (element.assignedSlot) return element.assignedSlot
  if (element.parentElement) return element.parentElement
  const root = element.parentNode
  return root instanceof ShadowRoot ? root.host : null
}

export function isDrawnIn(element: Element | null, holder: Element): boolean {
  for (let each = element; each; each = drawnParentOf(each)) if (each === holder) return true
  return false
}

/** What a component shows stands in place of what it was given. */
export function drawnChildrenOf(node: Node): Iterable<Node> {
  const assigned = node instanceof HTMLSlotElement ? node.assignedNodes() : []
  const shown = node instanceof Element ? (node.shadowRoot ?? node) : node
  return assigned.length > 0 ? assigned : shown.childNodes
}
