/**
 * For a change that a key or the core brings. React draws what a press changes as soon as the running code has ended; the
 * rest waits for a message of the window to itself, and after a key the engine holds that back until it has drawn two
 * frames. So the change passes for a press.
 */
export function drawSoon(change: () => void): void {
  const press = new EventTarget()
  press.addEventListener('click', change)
  press.dispatchEvent(new Event('click'))
}
