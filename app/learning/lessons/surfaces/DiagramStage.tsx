import { Fragment, useLayoutEffect, useRef, useState } from 'react'
import { ChoiceCard } from './choices.tsx'
import styles from './DiagramStage.module.css'
import { type Point, StageArrow } from './StageArrow.tsx'
import { type PartProps, useChoice } from './surface_state.ts'

/** Things in their places: one after the other, in four fields, or around what they belong to. */
export function DiagramStage({ part, node }: PartProps<'DiagramStage'>) {
  const { nodes, layout } = node
  const { isChosen, choose } = useChoice(part)
  const reached = nodes.findIndex(({ select_value }) => isChosen(select_value))
  const places = nodes.map((_, at) => placeAround(at, nodes.length))
  return (
    <div className={styles.stage} data-layout={isHub(layout) ? 'hub' : layout}>
      {isHub(layout) && <Spokes places={places} reached={reached} />}
      {nodes.map(({ id, label, select_value }, at) => (
        <Fragment key={id}>
          {layout === 'pipeline' && at > 0 && (
            <svg aria-hidden className={styles.arrows} viewBox="0 0 20 12">
              <StageArrow from={[1, 6]} to={[19, 6]} isLit={at <= reached} />
            </svg>
          )}
          <ChoiceCard
            className={styles.node}
            style={isHub(layout) ? { left: `${places[at]?.[0]}%`, top: `${places[at]?.[1]}%` } : {}}
            isChosen={isChosen(select_value)}
            onChosen={() => choose(select_value)}
          >
            {label}
          </ChoiceCard>
        </Fragment>
      ))}
    </div>
  )
}

const isHub = (layout: string) => layout !== 'pipeline' && layout !== 'grid_2x2'

/** The first in the middle, and the others around it. In percent. */
function placeAround(at: number, count: number): Point {
  if (at === 0) return [50, 50]
  const angle = (2 * Math.PI * (at - 1)) / Math.max(count - 1, 1)
  return [50 + Math.cos(angle) * 36, 50 + Math.sin(angle) * 32]
}

interface SpokesProps {
  readonly places: readonly Point[]
  readonly reached: number
}

/** Half of a card, and the gap before it. */
const reach = { x: 46 + 8, y: 30 + 8 }

/** Arrows from the middle to all around it. */
function Spokes({ places, reached }: SpokesProps) {
  const drawing = useRef<SVGSVGElement>(null)
  const [size, setSize] = useState({ width: 0, height: 0 })
  useLayoutEffect(() => {
    const element = drawing.current as SVGSVGElement
    const follow = new ResizeObserver(() =>
      setSize({ width: element.clientWidth, height: element.clientHeight }),
    )
    follow.observe(element)
    return () => follow.disconnect()
  }, [])
  const middle: Point = [size.width / 2, size.height / 2]
  return (
    <svg ref={drawing} aria-hidden className={styles.arrows}>
      {size.width > 0 &&
        places.slice(1).map(([x, y], at) => {
          const [dx, dy] = [((x - 50) * size.width) / 100, ((y - 50) * size.height) / 100]
          const short = Math.min(reach.x / Math.abs(dx), reach.y / Math.abs(dy))
          const end: Point = [middle[0] + dx * (1 - short), middle[1] + dy * (1 - short)]
          // On a narrow stage the cards touch.
          return (
            short < 0.5 && (
              <StageArrow
                key={`${x} ${y}`}
                from={middle}
                to={end}
                isLit={reached === 0 || reached === at + 1}
              />
            )
          )
        })}
    </svg>
  )
}
