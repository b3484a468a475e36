import { type ComponentProps, type RefObject, useEffect, useRef } from 'react'
import { mergeRefs } from 'react-aria/mergeRefs'
import { useObjectRef } from 'react-aria/useObjectRef'
import {
  type AnimatedValue,
  PointerVelocity,
  reducesMotion,
  useAnimatedValue,
  useMotionStyle,
} from '../motion/motion.ts'
import { GlassDecoratedBox } from '../surface/GlassDecoratedBox.tsx'
import styles from './GlassPanel.module.css'
import { jellyFor, type PressProfile } from './jelly.ts'
import { hasOwnDrag } from './pointer_target.ts'

interface GlassPanelProps extends ComponentProps<typeof GlassDecoratedBox> {
  readonly profile: PressProfile
  /** Lights up under a finger and gives when it drags. */
  readonly pressable?: boolean
}

/** The rounded surface under buttons, bars and dialogs: it follows a dragging finger like jelly and springs back. */
export function GlassPanel({
  profile,
  pressable = true,
  fillColour = 'var(--raised-surface)',
  borderColour = 'var(--rim-overlay)',
  borderWidth = 1.15,
  ref,
  children,
  ...rest
}: GlassPanelProps) {
  const panel = useObjectRef(ref)
  const size = useRef({ width: 360, height: 100 })
  const pullX = useAnimatedValue(0)
  const pullY = useAnimatedValue(0)
  const jelly = useMotionStyle([pullX, pullY], (x, y) => ({ ...jellyFor(x, y, size.current, profile) }))

  useEffect(() => {
    if (!pressable || !panel.current) return
    return followFinger(panel.current, size, pullX, pullY, profile)
  }, [pressable, panel, pullX, pullY, profile])

  return (
    <GlassDecoratedBox
      {...rest}
      {...{ fillColour, borderColour, borderWidth }}
      ref={mergeRefs<HTMLDivElement>(panel, jelly)}
    >
      {children}
      {pressable && <span aria-hidden className={styles.highlight} />}
    </GlassDecoratedBox>
  )
}

/** Presses that an inner panel answers already. */
const takenPresses = new WeakSet<Event>()

function followFinger(
  panel: HTMLDivElement,
  size: RefObject<{ width: number; height: number }>,
  pullX: AnimatedValue,
  pullY: AnimatedValue,
  profile: PressProfile,
): () => void {
  let endPress: (() => void) | undefined

  const press = (down: PointerEvent) => {
    if (down.button !== 0 || endPress || takenPresses.has(down) || hasOwnDrag(down)) return
    takenPresses.add(down)

    const box = panel.getBoundingClientRect()
    size.current = { width: box.width, height: box.height }
    const velocity = new PointerVelocity()
    const heldX = pullX.value
    const heldY = pullY.value
    const light = (event: PointerEvent) => {
      panel.style.setProperty('--press-x', `${event.clientX - box.left}px`)
      panel.style.setProperty('--press-y', `${event.clientY - box.top}px`)
    }
    panel.style.setProperty('--press-reach', `${1.5 * Math.max(box.width, box.height)}px`)
    pullX.stop()
    pullY.stop()
    light(down)
    panel.dataset.panelPressed = ''
    // It grows away from the side opposite the finger.
    const originX = 100 - ((down.clientX - box.left) / box.width) * 100
    const originY = 100 - ((down.clientY - box.top) / box.height) * 100
    panel.style.transformOrigin = `${originX}% ${originY}%`

    const move = (event: PointerEvent) => {
      if (event.pointerId !== down.pointerId) return
      velocity.add(event.clientX, event.clientY, event.timeStamp)
      if (!reducesMotion()) {
        pullX.set(heldX + event.clientX - down.clientX)
        pullY.set(heldY + event.clientY - down.clientY)
      }
      light(event)
    }
    const release = (event: PointerEvent) => {
      if (event.pointerId !== down.pointerId) return
      endPress?.()
      const { x, y } = event.type === 'pointerup' ? velocity.at(event.timeStamp) : { x: 0, y: 0 }
      springBack(pullX, x, profile)
      springBack(pullY, y, profile)
    }
    addEventListener('pointermove', move)
    addEventListener('pointerup', release)
    addEventListener('pointercancel', release)
    endPress = () => {
      endPress = undefined
      delete panel.dataset.panelPressed
      removeEventListener('pointermove', move)
      removeEventListener('pointerup', release)
      removeEventListener('pointercancel', release)
    }
  }

  panel.addEventListener('pointerdown', press)
  return () => {
    panel.removeEventListener('pointerdown', press)
    endPress?.()
    pullX.set(0)
    pullY.set(0)
  }
}

function springBack(pull: AnimatedValue, velocity: number, profile: PressProfile): void {
  if (pull.value === 0) return
  void pull.springTo(0, {
    bounce: profile.springBounce,
    durationMs: profile.springResponse * 1000,
    velocity: velocity * profile.releaseVelocityFactor,
    restDistance: 0.05,
  })
}
