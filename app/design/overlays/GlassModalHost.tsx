import { type ReactNode, useEffect } from 'react'
import { followBackKeys } from './back_dispatcher.ts'
import { LayerStack } from './LayerStack.tsx'
import { coverLayersBelow } from './layers_below.ts'
import { glassModalStack } from './overlay_stack.ts'
import { followSoftKeyboard } from './soft_keyboard.ts'

/** Stands once around the whole window and draws what `overlay_stack.ts` holds. */
export function GlassModalHost({ children }: { children: ReactNode }) {
  useEffect(followBackKeys, [])
  useEffect(followSoftKeyboard, [])
  return (
    <LayerStack stack={glassModalStack} onCoveredChange={coverLayersBelow}>
      {children}
    </LayerStack>
  )
}
