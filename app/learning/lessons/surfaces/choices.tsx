import type { CSSProperties, ReactNode } from 'react'
import { SegmentedTabStrip } from '../../../design/controls/SegmentedTabStrip.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import styles from './choices.module.css'
import { FractionBar } from './FractionBar.tsx'
import { type PartProps, useChoice } from './surface_state.ts'

interface ChoiceCardProps {
  readonly isChosen: boolean
  readonly onChosen: () => void
  readonly className?: string | undefined
  readonly style?: CSSProperties
  readonly children: ReactNode
}

/** One of several things that belong together. The chosen one stands out. */
export function ChoiceCard({ isChosen, onChosen, className = '', ...rest }: ChoiceCardProps) {
  return (
    <PressableBox
      {...rest}
      onTap={onChosen}
      aria-pressed={isChosen}
      borderRadius={16}
      className={`${styles.card} ${className}`}
    />
  )
}

export function ChoiceTabs({ part, node: { options } }: PartProps<'ChoiceTabs'>) {
  const { isChosen, choose } = useChoice(part)
  return (
    <SegmentedTabStrip
      segments={options}
      selectedIndex={options.findIndex(({ value }) => isChosen(value))}
      onChanged={(index) => choose(options[index]?.value ?? '')}
    />
  )
}

export function ComparisonChart({ part, node: { title, series } }: PartProps<'ComparisonChart'>) {
  const { isChosen, choose } = useChoice(part)
  const max = Math.max(1, ...series.map(({ value }) => Math.abs(value)))
  return (
    <div className={styles.chart}>
      <p className={styles.title}>{title}</p>
      {series.map(({ label, value }, at) => {
        const choice = part.choice(at)
        return (
          <ChoiceCard key={choice} isChosen={isChosen(choice)} onChosen={() => choose(choice)}>
            <span className={styles.line}>
              <span>{label}</span>
              <b>{value}</b>
            </span>
            <FractionBar fraction={Math.abs(value / max)} />
          </ChoiceCard>
        )
      })}
    </div>
  )
}

export function HierarchyStack({ part, node: { levels } }: PartProps<'HierarchyStack'>) {
  const { isChosen, choose } = useChoice(part)
  return (
    <div className={styles.stack}>
      {levels.map(({ label, value }, at) => {
        const choice = part.choice(at)
        return (
          <ChoiceCard
            key={choice}
            isChosen={isChosen(choice)}
            onChosen={() => choose(choice)}
            style={{ width: `${100 - 10 * at}%` }}
          >
            <span className={styles.line}>
              <span>{label}</span>
              <span className={styles.badge}>{value}</span>
            </span>
          </ChoiceCard>
        )
      })}
    </div>
  )
}

export function FlowStepList({ part, node: { steps } }: PartProps<'FlowStepList'>) {
  const { isChosen, choose } = useChoice(part)
  const reached = steps.findIndex((_, at) => isChosen(part.choice(at)))
  return (
    <ol className={styles.steps}>
      {steps.map(({ label }, at) => {
        const choice = part.choice(at)
        return (
          <li key={choice} className={styles.step} data-reached={at <= reached || undefined}>
            <span aria-hidden className={styles.number}>
              {at + 1}
            </span>
            <ChoiceCard isChosen={isChosen(choice)} onChosen={() => choose(choice)}>
              {label}
            </ChoiceCard>
          </li>
        )
      })}
    </ol>
  )
}

export function SplitCompare({ part, node }: PartProps<'SplitCompare'>) {
  const { isChosen, choose } = useChoice(part)
  return (
    <div className={styles.widthOfSides}>
      <div className={styles.sides}>
        {(['left', 'right'] as const).map((side) => (
          <ChoiceCard
            key={side}
            className={styles.side}
            isChosen={isChosen(side)}
            onChosen={() => choose(side)}
          >
            <b>{node[side].title}</b>
            <span className={styles.point}>{node[side].body}</span>
          </ChoiceCard>
        ))}
      </div>
    </div>
  )
}
