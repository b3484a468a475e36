/**
 * Keeps the moves of a finger from the engine while they drag something of ours, until the answer is called. Otherwise
 * the engine takes the end of a quick drag for a throw, whatever `touch-action` says, and the next tap only stops it.
 */
export function keepTouchWhile(isDragging: () => boolean): () => void {
  const keep = (event: TouchEvent) => {
    if (isDragging() && event.cancelable) event.preventDefault()
  }
  addEventListener('touchmove', keep, { passive: false })
  return () => removeEventListener('touchmove', keep)
}

const directions = { x: ['pan-x', 'pan-right', 'pan-left'], y: ['pan-y', 'pan-down', 'pan-up'] } as const

/** Whether the engine would scroll for a finger that moves this way: then it takes the finger in a moment. */
export function mayScroll(target: EventTarget | null, axis: 'x' | 'y', distance: number): boolean {
  const [both, forwards, backwards] = directions[axis]
  const allowing = ['auto', 'manipulation', both, distance < 0 ? forwards : backwards]
  for (let each = target as Element | null; each; each = each.parentElement) {
    const { touchAction, overflowX, overflowY } = getComputedStyle(each)
    if (!touchAction.split(' ').some((action) => allowing.includes(action))) return false
    // What is said further out is about other scrollers.
    if (['auto', 'scroll'].includes(axis === 'x' ? overflowX : overflowY)) return true
  }
  return true
}
