import { type ComponentProps, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { type BezierCurve, linear } from '../curves.ts'
import { playAnimation } from '../play_animation.ts'
import { reducesMotion } from '../reduced_motion.ts'
import styles from './ViewSwitcher.module.css'

interface Switch {
  readonly durationMs: number
  readonly curve?: BezierCurve
  /** Where a new view comes from, and where the old one goes; both fade as well. */
  readonly from?: Keyframe
  readonly to?: Keyframe
}

interface ViewSwitcherProps extends ComponentProps<'div'> {
  /** Another key is another view; with the same one the content just changes. */
  readonly viewKey: string
  readonly timing: Switch
}

/** Lets a new view take the place of the old one, both seen for a moment. */
export function ViewSwitcher({ viewKey, timing, children, className = '', ...rest }: ViewSwitcherProps) {
  const [current, setCurrent] = useState({ id: 0, viewKey })
  const [leaving, setLeaving] = useState<readonly { id: number; content: ReactNode }[]>([])
  const lastContent = useRef(children)
  useLayoutEffect(() => {
    lastContent.current = children
  })
  if (current.viewKey !== viewKey) {
    setCurrent({ id: current.id + 1, viewKey })
    setLeaving(reducesMotion() ? [] : [...leaving, { id: current.id, content: lastContent.current }])
  }
  const remove = (id: number) => setLeaving((views) => views.filter((view) => view.id !== id))
  return (
    <div
      {...rest}
      className={`${styles.views} ${className}`}
      data-switching={leaving.length > 0 || undefined}
    >
      {leaving.map(({ id, content }) => (
        <SwitchedView key={id} isNew={false} timing={timing} onGone={() => remove(id)}>
          {content}
        </SwitchedView>
      ))}
      <SwitchedView key={current.id} isNew={current.id > 0} timing={timing}>
        {children}
      </SwitchedView>
    </div>
  )
}

interface SwitchedViewProps {
  readonly isNew: boolean
  readonly timing: Switch
  /** Only for a view on its way out. */
  readonly onGone?: () => void
  readonly children: ReactNode
}

function SwitchedView({ isNew, timing, onGone, children }: SwitchedViewProps) {
  const view = useRef<HTMLDivElement>(null)
  const isLeaving = onGone !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: it moves only when it comes or goes
  useLayoutEffect(() => {
    const element = view.current as HTMLDivElement
    const { durationMs, curve = linear, from, to } = timing
    const fade = { durationMs, curve: linear, staysAtEnd: isLeaving }
    const movement = { ...fade, curve }
    if (isLeaving) {
      if (to) void playAnimation(element, [to], movement)
      void playAnimation(element, [{ opacity: 0 }], fade).then(onGone)
    } else if (isNew) {
      if (from) void playAnimation(element, [{ ...from, offset: 0 }], movement)
      void playAnimation(element, [{ opacity: 0, offset: 0 }], fade)
    }
  }, [isLeaving])
  return (
    <div ref={view} className={styles.view} inert={isLeaving}>
      {children}
    </div>
  )
}
