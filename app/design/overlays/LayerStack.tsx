import { useAtomValue } from 'jotai'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { GuardedParts } from '../guard/GuardedParts.tsx'
import { useDoubleClickGuard } from './double_clicks.ts'
import { GlassModalLayer } from './GlassModalLayer.tsx'
import styles from './LayerStack.module.css'
import { useFocusMemory } from './layer_focus.ts'
import { type GlassModalStack, isPage } from './overlay_stack.ts'

interface LayerStackProps {
  readonly stack: GlassModalStack
  /** Hears whether anything is open, before the focus goes back to what was covered. */
  readonly onCoveredChange?: ((isCovered: boolean) => void) | undefined
  readonly children: ReactNode
}

/** A screen with the overlays of a stack above it. Only the top one answers. */
export function LayerStack({ stack, onCoveredChange, children }: LayerStackProps) {
  const entries = useAtomValue(stack.entriesProvider)
  const top = entries.findLast(({ closing }) => !closing)
  const isCovered = top !== undefined
  const lowestPage = entries.findIndex(({ presentation }) => isPage(presentation))
  const memory = useFocusMemory(stack)
  const below = useRef<HTMLDivElement>(null)
  // A press on a hint comes once more to what it lies over, and the engine may take the two for a double click.
  const guardClicks = useDoubleClickGuard(entries.findLast(({ closing, isHint }) => !closing && !isHint)?.id)

  useLayoutEffect(() => {
    onCoveredChange?.(isCovered)
    if (!isCovered) memory.giveBack(stack, below.current)
  }, [isCovered, onCoveredChange, memory, stack])

  return (
    <>
      <div ref={below} className={styles.below} inert={isCovered} onClickCapture={guardClicks}>
        {children}
      </div>
      <GuardedParts>
        {entries.length > 0 && (
          <div key="above" className={styles.above} onClickCapture={guardClicks}>
            <GuardedParts>
              {entries.map((entry, at) => (
                <GlassModalLayer
                  key={entry.layerKey}
                  {...{ entry, stack, memory }}
                  isTop={entry === top}
                  isOfPage={lowestPage >= 0 && at >= lowestPage}
                />
              ))}
            </GuardedParts>
          </div>
        )}
      </GuardedParts>
    </>
  )
}
