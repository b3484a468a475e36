import { type ReactNode, useLayoutEffect, useMemo, useRef } from 'react'
import { playAnimation } from '../../../design/motion/motion.ts'
import { ChoiceTabs, ComparisonChart, FlowStepList, HierarchyStack, SplitCompare } from './choices.tsx'
import { DiagramStage } from './DiagramStage.tsx'
import { MetricBar, SurfaceSlider } from './measures.tsx'
import {
  isSameValue,
  type Surface,
  type SurfacePart,
  type SurfaceValue,
  type SurfaceValues,
} from './read_surface.ts'
import styles from './SurfaceView.module.css'
import { type PartProps, SurfaceContext, useChoice, useShownValue } from './surface_state.ts'

interface SurfaceViewProps {
  readonly surface: Surface
  /** What is chosen in it now. */
  readonly values: SurfaceValues
  readonly onChanged: (path: string, value: SurfaceValue) => void
}

/** An explainer to play with. */
export function SurfaceView({ surface, values, onChanged }: SurfaceViewProps) {
  const state = useMemo(() => ({ values, write: onChanged }), [values, onChanged])
  return (
    <SurfaceContext value={state}>
      <div className={styles.surface}>
        <Part part={surface.root} />
      </div>
    </SurfaceContext>
  )
}

function Part({ part }: { readonly part: SurfacePart }): ReactNode {
  const { node, parts } = part
  switch (node.type) {
    case 'Column':
      return <div className={styles.column}>{childrenOf(parts)}</div>
    case 'Row':
      return (
        <div className={styles.widthOfRow}>
          <div className={styles.row}>{childrenOf(parts)}</div>
        </div>
      )
    case 'Card':
      return <div className={styles.card}>{childrenOf(parts)}</div>
    case 'Text':
      return <SurfaceText node={node} />
    case 'ConditionalPanel':
      return <Panels panels={[part]} />
    case 'MetricBar':
      return <MetricBar node={node} />
    case 'Slider':
      return <SurfaceSlider part={part} node={node} />
    case 'ChoiceTabs':
      return <ChoiceTabs part={part} node={node} />
    case 'ComparisonChart':
      return <ComparisonChart part={part} node={node} />
    case 'HierarchyStack':
      return <HierarchyStack part={part} node={node} />
    case 'FlowStepList':
      return <FlowStepList part={part} node={node} />
    case 'SplitCompare':
      return <SplitCompare part={part} node={node} />
    case 'DiagramStage':
      return <DiagramStage part={part} node={node} />
  }
}

/**
 * Panels that follow each other and hang on one choice are one place whose content changes: a bar that is in both grows
 * or shrinks, in place of being another one.
 */
function childrenOf(parts: readonly SurfacePart[]): ReactNode {
  const places: SurfacePart[][] = []
  for (const part of parts) {
    const last = places.at(-1)
    const isPanel = part.node.type === 'ConditionalPanel'
    if (isPanel && last?.[0]?.node.type === 'ConditionalPanel' && last[0].path === part.path) last.push(part)
    else places.push([part])
  }
  return places.map((place, at) => {
    const [first] = place
    if (!first) return undefined
    // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
    return place.length > 1 ? <Panels key={at} panels={place} /> : <Part key={at} part={first} />
  })
}

function SurfaceText({ node }: Pick<PartProps<'Text'>, 'node'>) {
  return <p className={styles.text}>{useShownValue(node.text)}</p>
}

const panelSwitch = { durationMs: 220 }

function Panels({ panels }: { readonly panels: readonly SurfacePart[] }) {
  const { chosen } = useChoice(panels[0] as SurfacePart)
  const shown = panels.filter(({ node }) => 'equals' in node && isSameValue(node.equals, chosen))
  const place = useRef<HTMLDivElement>(null)
  const height = useRef<number>(undefined)
  useLayoutEffect(() => {
    const element = place.current
    const before = height.current
    const now = element?.offsetHeight ?? 0
    height.current = now
    if (!element || before === undefined) return
    // A slider goes through many in a moment, and all would be seen half faded.
    if (typeof chosen !== 'number') void playAnimation(element, [{ opacity: 0.2, offset: 0 }], panelSwitch)
    if (before !== now)
      void playAnimation(element, [{ height: `${before}px`, overflow: 'clip', offset: 0 }], panelSwitch)
  }, [chosen])
  if (shown.length === 0) return undefined
  return (
    <div ref={place} className={styles.column}>
      {childrenOf(shown.flatMap(({ parts }) => parts))}
    </div>
  )
}
