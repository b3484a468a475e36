import { type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import type { Animated } from '../motion/motion.ts'

interface DissolveDustEffectProps {
  /** 0 shows the content untouched, 1 nothing any more. */
  readonly progress: Animated
  /** Another number, another pattern. */
  readonly seed?: number
  readonly children: ReactNode
}

/** Dissolves its content into dust that drifts away. */
export function DissolveDustEffect({ progress, seed = 1, children }: DissolveDustEffectProps) {
  const id = useId()
  const content = useRef<HTMLDivElement>(null)
  const filter = useRef<SVGFilterElement>(null)

  useLayoutEffect(() => {
    const show = (part: number) => {
      if (!content.current || !filter.current) return
      const isUnderWay = part > 0 && part < 1
      content.current.style.filter = isUnderWay ? `url("#${id}")` : ''
      content.current.style.visibility = part >= 1 ? 'hidden' : ''
      if (isUnderWay) setDust(filter.current, part)
    }
    show(progress.value)
    return progress.subscribe(show)
  }, [progress, id])

  return (
    <div ref={content}>
      {children}
      <svg aria-hidden width="0" height="0" style={{ position: 'absolute' }}>
        <filter
          ref={filter}
          id={id}
          x="-20%"
          y="-20%"
          width="140%"
          height="140%"
          colorInterpolationFilters="sRGB"
        >
          <feTurbulence
            type="fractalNoise"
            baseFrequency="0.012"
            numOctaves="2"
            seed={seed}
            result="clouds"
          />
          <feTurbulence type="fractalNoise" baseFrequency="0.79" numOctaves="1" seed={seed} result="grains" />
          <feComposite in="clouds" in2="grains" operator="arithmetic" k2="0.62" k3="0.38" result="pattern" />
          <feColorMatrix in="pattern" data-part="remains" result="remainsMask" />
          <feComposite in="SourceGraphic" in2="remainsMask" operator="in" result="remains" />
          <feColorMatrix in="grains" data-part="dust" result="dustMask" />
          <feComposite in="SourceGraphic" in2="dustMask" operator="in" result="dust" />
          <feDisplacementMap
            in="dust"
            in2="pattern"
            data-part="drift"
            xChannelSelector="R"
            yChannelSelector="G"
            result="drifting"
          />
          <feOffset in="drifting" data-part="rise" result="rising" />
          <feMerge>
            <feMergeNode in="rising" />
            <feMergeNode in="remains" />
          </feMerge>
        </filter>
      </svg>
    </div>
  )
}

function setDust(filter: SVGFilterElement, part: number): void {
  const set = (name: string, attribute: string, value: string | number) =>
    filter.querySelector(`[data-part="${name}"]`)?.setAttribute(attribute, String(value))
  // Noise lies around a half, so the threshold wanders through its middle.
  set('remains', 'values', alphaFromNoise(14, 0.24 + part * 0.52))
  set('dust', 'values', alphaFromNoise(9 * Math.min(part * 6, 1), 0.5 + part * 0.2))
  set('drift', 'scale', 150 * part)
  set('rise', 'dy', -46 * part * part)
}

/** Keeps what the noise's red channel lifts above the threshold. */
function alphaFromNoise(steepness: number, threshold: number): string {
  return `0 0 0 0 0  0 0 0 0 0  0 0 0 0 0  ${steepness} 0 0 0 ${-steepness * threshold}`
}
