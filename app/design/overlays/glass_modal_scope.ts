import { createContext, useContext, useEffect, useEffectEvent } from 'react'
import { onBackBelowOverlays } from './back_dispatcher.ts'
import type { BackHandlerOptions, GlassModalContent } from './overlay_stack.ts'

export const GlassModalScope = createContext<GlassModalContent<never> | undefined>(undefined)

/** The overlay that the component is in. */
export function useGlassModal<Result = unknown>(): GlassModalContent<Result> {
  const modal = useContext(GlassModalScope)
  if (!modal) throw new Error('this component belongs into an overlay')
  return modal as GlassModalContent<Result>
}

/** Takes Back and Escape for as long as there is a handler, unless something lies above the component's screen. */
export function useBackHandler(
  handler: (() => void) | undefined,
  { asksFirst }: BackHandlerOptions = {},
): void {
  const modal = useContext(GlassModalScope)
  const goBack = useEffectEvent(() => handler?.())
  const isActive = handler !== undefined
  useEffect(() => {
    if (!isActive) return
    const take = () => {
      goBack()
      return true
    }
    return modal ? modal.registerBackHandler(take, { asksFirst }) : onBackBelowOverlays(take)
  }, [modal, isActive, asksFirst])
}
