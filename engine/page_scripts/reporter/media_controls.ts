import { hearKeysAt } from '../listen.ts'
import { report, world } from '../world.ts'

const known = new WeakSet<Element>()
const toLookInto: Element[] = []

/**
 * The buttons that the engine draws on a film keep every key from the page and from us, and what they have no use for, the
 * engine takes for our whole window. No script sees them, so the browser has to find them for us.
 */
export function noteMediaWithKeyboard(event: FocusEvent): void {
  const [target] = event.composedPath()
  if (!(target instanceof HTMLMediaElement) || known.has(target)) return
  toLookInto.push(target)
  report('mediaHasKeyboard', null)
}

world.answer('mediaWithKeyboard', () => toLookInto.splice(0))
world.answer('mediaControls', (value) => {
  const { element, root } = value as { readonly element: Element; readonly root: ShadowRoot }
  known.add(element)
  root.addEventListener('focusin', ({ target }) => target && hearKeysAt(target))
  if (root.activeElement) hearKeysAt(root.activeElement)
})
