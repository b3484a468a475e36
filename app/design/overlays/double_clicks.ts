import { type MouseEvent, useRef } from 'react'

/**
 * Whoever clicks twice means what the first click met. The second one must not press what a new layer, or the end of
 * one, has brought there meanwhile.
 */
export function useDoubleClickGuard(top: unknown) {
  const met = useRef<unknown>(undefined)
  return (event: MouseEvent) => {
    if (event.detail > 1 && met.current !== top) {
      event.stopPropagation()
      event.preventDefault()
    } else if (event.detail > 0) met.current = top
  }
}
