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
