import { type RefObject, useEffect, useRef, useState } from 'react'
import { store } from '../../../platform/store.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'

const restMs = 450

/** Answers the place of the element once a mouse has rested on it for a while, until anything else happens. */
export function useTabPreview(element: RefObject<HTMLElement | null>, isActive: boolean) {
  const [preview, setPreview] = useState<DOMRect>()
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const stop = () => {
    clearTimeout(timer.current)
    setPreview(undefined)
  }
  const hide = () => {
    stop()
    timer.current = undefined
  }
  useEffect(() => () => clearTimeout(timer.current), [])
  useEffect(() => {
    if (!preview) return
    const end = () => setPreview(undefined)
    const endings = ['pointerdown', 'pointercancel', 'wheel', 'scroll', 'blur'] as const
    for (const name of endings) addEventListener(name, end, { capture: true, passive: true })
    const stopFollowing = store.sub(activeTabIdProvider, end)
    return () => {
      for (const name of endings) removeEventListener(name, end, { capture: true })
      stopFollowing()
    }
  }, [preview])
  return {
    preview,
    // The tab comes below a mouse at rest too, when what covered it closes.
    onPointerMove: ({ buttons, pointerType }: { readonly buttons: number; readonly pointerType: string }) => {
      if (isActive || buttons !== 0 || pointerType === 'touch' || timer.current !== undefined) return
      timer.current = setTimeout(() => setPreview(element.current?.getBoundingClientRect()), restMs)
    },
    onPointerLeave: hide,
    // Until the mouse has left it.
    onPointerDown: stop,
  }
}
