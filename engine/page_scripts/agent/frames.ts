const frameIds = new WeakMap<Element, string>()
const elements = new Map<string, WeakRef<Element>>()

/** The engine tells which frame an element shows. */
export function noteFrame(element: Element, frameId: string): void {
  frameIds.set(element, frameId)
  elements.set(frameId, new WeakRef(element))
}

export function frameIdOf(element: Element): string | undefined {
  return frameIds.get(element)
}

export function frameElement(frameId: string): Element | undefined {
  return elements.get(frameId)?.deref()
}
