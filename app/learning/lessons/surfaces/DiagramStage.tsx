import { ChevronRight } from 'lucide-react'
import { Fragment } from 'react'
import { ChoiceCard } from './choices.tsx'
import styles from './DiagramStage.module.css'
import { type PartProps, useChoice } from './surface_state.ts'

/** Things in their places: one after the other, in four fields, or around what they belong to. */
export function DiagramStage({ part, node }: PartProps<'DiagramStage'>) {
  const { isChosen, choose } = useChoice(part)
  const reached = node.nodes.findIndex(({ select_value }) => isChosen(select_value))
  const cards = node.nodes.map(({ id, label, select_value }, at) => {
    const [x, y] = isHub(node.layout) ? placeAround(at, node.nodes.length) : [0, 0]
    return (
      <Fragment key={id}>
        {node.layout === 'pipeline' && at > 0 && (
          <ChevronRight
            aria-hidden
            className={styles.arrow}
            data-lit={at <= reached || undefined}
            size={18}
          />
        )}
        <ChoiceCard
          className={styles.node}
          style={{ left: `${x}%`, top: `${y}%` }}
          isChosen={isChosen(select_value)}
          onChosen={() => choose(select_value)}
        >
          {label}
        </ChoiceCard>
      </Fragment>
    )
  })
  return (
    <div className={styles.stage} data-layout={isHub(node.layout) ? 'hub' : node.layout}>
      {isHub(node.layout) && (
        <svg aria-hidden="true" className={styles.lines}>
          {node.nodes.slice(1).map(({ id, select_value }, at) => {
            const [x, y] = placeAround(at + 1, node.nodes.length)
            const isLit = isChosen(select_value) || isChosen(node.nodes[0]?.select_value ?? '')
            return <line key={id} x1="50%" y1="50%" x2={`${x}%`} y2={`${y}%`} data-lit={isLit || undefined} />
          })}
        </svg>
      )}
      {cards}
    </div>
  )
}

const isHub = (layout: string) => layout !== 'pipeline' && layout !== 'grid_2x2'

/** The first in the middle, and the others around it. In percent. */
function placeAround(at: number, count: number): readonly [x: number, y: number] {
  if (at === 0) return [50, 50]
  const angle = (2 * Math.PI * (at - 1)) / Math.max(count - 1, 1)
  return [50 + Math.cos(angle) * 32, 50 + Math.sin(angle) * 32]
}
