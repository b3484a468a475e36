import { useAtomValue } from 'jotai'
import { useLayoutEffect, useRef } from 'react'
import { mergeRefs } from 'react-aria/mergeRefs'
import { ErrorGuard } from '../guard/ErrorGuard.tsx'
import { useAnimatedValue, useMotionStyle } from '../motion/motion.ts'
import styles from './GlassModalLayer.module.css'
import { gestureBlockers } from './gesture_blockers.ts'
import { GlassModalScope } from './glass_modal_scope.ts'
import { type FocusMemory, useFocusInTopLayer } from './layer_focus.ts'
import { layerMotions } from './layer_motions.ts'
import { type GlassModalEntry, type GlassModalStack, isPage, presentationMs } from './overlay_stack.ts'
import { hasPrivateLookProvider } from './private_look.ts'

interface GlassModalLayerProps {
  readonly entry: GlassModalEntry
  readonly stack: GlassModalStack
  readonly memory: FocusMemory
  readonly isTop: boolean
  /** It is a page or lies on one, and pages look the same over every window. */
  readonly isOfPage: boolean
}

/** One overlay on the screen: what lies below it dimmed, its content in place, and its way in and out. */
export function GlassModalLayer({ entry, stack, memory, isTop, isOfPage }: GlassModalLayerProps) {
  const { id, presentation, content, dismissible } = entry
  const pressBeside = entry.onPressBeside ?? (() => content.close(undefined, 'user'))
  const layer = useRef<HTMLDivElement>(null)
  const isClosing = entry.closing !== undefined
  const durationMs = presentationMs[presentation]
  const motion = layerMotions[presentation]
  const shown = useAnimatedValue(isClosing || durationMs === 0 ? 1 : 0)
  const layerMotion = useMotionStyle([shown], motion.layer)
  const barrierMotion = useMotionStyle([shown], motion.barrier)
  const contentMotion = useMotionStyle([shown], motion.content)
  useFocusInTopLayer(layer, { memory, layer: content, isTop })

  // biome-ignore lint/correctness/useExhaustiveDependencies: it starts to move only when it comes or goes
  useLayoutEffect(() => {
    if (durationMs === 0) return
    const end = isClosing ? 0 : 1
    const distance = Math.abs(end - shown.value)
    const movement = shown.animateTo(end, { durationMs: durationMs * distance, curve: motion.curve })
    gestureBlockers.blockDuring(movement, isPage(presentation) ? 'pageRoute' : 'overlay')
    layer.current?.toggleAttribute('data-moving', true)
    void movement.then((hasArrived) => {
      if (!hasArrived) return
      layer.current?.removeAttribute('data-moving')
      if (isClosing) stack.dismiss(id, { entry })
    })
  }, [isClosing, content])

  const isPrivate = useAtomValue(hasPrivateLookProvider) && !isOfPage
  const fades = presentation === 'centered' || presentation === 'panel'
  return (
    <div
      ref={mergeRefs<HTMLDivElement>(layer, layerMotion)}
      className={styles.layer}
      tabIndex={-1}
      inert={!isTop}
      {...(isPrivate && { 'data-private': true, 'data-scheme': 'dark' })}
      data-testid={fades ? 'glass-modal-fade-transition' : undefined}
    >
      <div
        ref={barrierMotion}
        aria-hidden
        className={styles.barrier}
        style={{ backgroundColor: isClosing && durationMs === 0 ? 'transparent' : entry.barrierColour }}
        // Whoever presses beside a question still answers it with Enter, and writes on in its field.
        onMouseDown={(event) => event.preventDefault()}
        // Beside a page is something only while it comes.
        onClick={dismissible && !isPage(presentation) ? pressBeside : undefined}
      />
      <div
        ref={contentMotion}
        className={`${styles.content} ${styles[presentation]}`}
        data-testid={fades ? 'glass-modal-scale-transition' : undefined}
      >
        <GlassModalScope value={content}>
          <ErrorGuard>
            <Content entry={entry} />
          </ErrorGuard>
        </GlassModalScope>
      </div>
    </div>
  )
}

/** Whatever a caller renders is a part of its own, or its mistakes would be the layer's. */
function Content({ entry }: Pick<GlassModalLayerProps, 'entry'>) {
  return entry.render(entry.content)
}
