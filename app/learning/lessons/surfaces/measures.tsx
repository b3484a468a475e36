import { ValueSlider } from '../../../design/pieces/ValueSlider.tsx'
import { FractionBar } from './FractionBar.tsx'
import styles from './measures.module.css'
import { nearestStep, withoutDust } from './read_surface.ts'
import { type PartProps, useChoice, useShownValue } from './surface_state.ts'

/** A number and how much that is. */
export function MetricBar({ node }: Pick<PartProps<'MetricBar'>, 'node'>) {
  const { label, scale = 1, offset = 0, max = 100, unit = '' } = node
  const value = useShownValue(node.value)
  const shown = (typeof value === 'number' ? value : 0) * scale + offset
  return (
    <div className={styles.metric}>
      <p className={styles.line}>
        <span>{label}</span>
        <b>{withUnit(withoutMinusZero(shown.toFixed(1)), unit)}</b>
      </p>
      <FractionBar fraction={shown / max} isLive={typeof node.value === 'object'} />
    </div>
  )
}

export function SurfaceSlider({ part, node }: PartProps<'Slider'>) {
  const { label, min, max, step = 1, unit = '' } = node
  const { chosen, choose } = useChoice(part)
  const value = typeof chosen === 'number' ? chosen : min
  return (
    <div>
      <p className={styles.line}>
        <span>{label}</span>
        <span className={styles.value}>{withUnit(`${withoutDust(value)}`, unit)}</span>
      </p>
      <ValueSlider
        semanticLabel={label}
        value={value}
        min={min}
        max={max}
        divisions={Math.max(1, Math.round((max - min) / step))}
        onChanged={(moved) => choose(nearestStep(moved, { min, step }))}
      />
    </div>
  )
}

function withUnit(value: string, unit: string): string {
  return `${value} ${unit}`.trim()
}

function withoutMinusZero(number: string): string {
  return number === '-0.0' ? '0.0' : number
}
