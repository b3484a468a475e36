import { useLayoutEffect, useRef } from 'react'

/**
 * The button that was pressed often makes room for what comes next: then the keyboard goes on from there. What is answered
 * belongs on the element around both.
 */
export function useLostFocus(next: () => HTMLElement | null | undefined) {
  const hasFocus = useRef(false)
  useLayoutEffect(() => {
    if (hasFocus.current && document.activeElement === document.body) next()?.focus({ preventScroll: true })
  })
  return {
    onFocus: () => {
      hasFocus.current = true
    },
    onBlur: () => {
      hasFocus.current = false
    },
  }
}
