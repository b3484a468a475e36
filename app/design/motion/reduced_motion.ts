import { useSyncExternalStore } from 'react'
import './reduced_motion.css'

const systemQuery = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)')

/** True when the person asked for less motion, here or in the system: everything then is at its end at once. */
export function reducesMotion(): boolean {
  return globalThis.document?.documentElement.dataset.reduceMotion !== undefined || !!systemQuery?.matches
}

/** For a component that looks different with less motion. Movements themselves ask `reducesMotion()`. */
export function useReducedMotion(): boolean {
  return useSyncExternalStore(onReducedMotionChange, reducesMotion, reducesMotion)
}

function onReducedMotionChange(listener: () => void): () => void {
  const observer = new MutationObserver(listener)
  observer.observe(document.documentElement, { attributeFilter: ['data-reduce-motion'] })
  systemQuery?.addEventListener('change', listener)
  return () => {
    observer.disconnect()
    systemQuery?.removeEventListener('change', listener)
  }
}
