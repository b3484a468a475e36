import { drawnChildrenOf } from './drawn_parent.ts'
import { takesKeyboard } from './takes_keyboard.ts'

let waiting = new AbortController()

/** The engine would go on from what had the keyboard last, whatever a script has selected since. */
export function nextTabFrom(start: Node): void {
  waiting.abort()
  waiting = new AbortController()
  const { signal } = waiting
  const end = () => waiting.abort()
  for (const type of ['mousedown', 'focusin']) addEventListener(type, end, { capture: true, signal })
  addEventListener(
    'keydown',
    (event) => {
      const { key, shiftKey, altKey, ctrlKey, metaKey, isTrusted, defaultPrevented } = event
      if (key !== 'Tab' || altKey || ctrlKey || metaKey || !isTrusted || defaultPrevented) return
      end()
      const nodes = [...drawnNodes(document)]
      const at = nodes.indexOf(start)
      if (at < 0) return
      const onwards = shiftKey ? nodes.slice(0, at).reverse() : nodes.slice(at + 1)
      const next = onwards.find((node) => isInTabOrder(node) && takesKeyboard(node))
      if (next) event.preventDefault()
      if (next instanceof HTMLInputElement) next.select()
    },
    { signal },
  )
}

function isInTabOrder(node: Node): node is HTMLElement {
  if (!(node instanceof HTMLElement)) return false
  return node.tabIndex >= 0 || (node.isContentEditable && !node.hasAttribute('tabindex'))
}

function* drawnNodes(node: Node): Generator<Node> {
  yield node
  for (const child of drawnChildrenOf(node)) yield* drawnNodes(child)
}
