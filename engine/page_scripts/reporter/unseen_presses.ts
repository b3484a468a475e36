/** As long as the engine keeps showing the page before, at most. */
const unseenMs = 500
const beganAtMs = performance.now()
let isForPageBefore = false

export function noteUnseenPress(): void {
  isForPageBefore = !isSeen()
}

/**
 * The engine gives a page what a person does from the first moment on: a key of the browser would get lost otherwise. But
 * who presses a button then means the page that is still seen.
 */
export function dropUnseenPress(event: MouseEvent): void {
  if (!isForPageBefore) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

function isSeen(): boolean {
  const isLate = performance.now() - beganAtMs > unseenMs
  return isLate || document.readyState === 'complete' || performance.getEntriesByType('paint').length > 0
}
