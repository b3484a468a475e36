import type { DiagramNode } from '../../../protocol/learning/diagram.ts'

/** Short ways to write down what an explainer is made of. Parts with the same path follow each other. */

type Path = `/${string}`
type Said = Readonly<Record<string, string>>

const bound = (path: Path) => ({ data_path: { '@path': path } })

export const column = (...children: DiagramNode[]): DiagramNode => ({ type: 'Column', children })
export const row = (...children: DiagramNode[]): DiagramNode => ({ type: 'Row', children })
export const card = (child: DiagramNode): DiagramNode => ({ type: 'Card', child })
export const text = (words: string): DiagramNode => ({ type: 'Text', text: words })
/** Says what was chosen: the values of the choice are whole sentences. */
export const chosenText = (path: Path): DiagramNode => ({ type: 'Text', text: { '@path': path } })

interface Range {
  readonly label: string
  readonly value: number
  readonly min: number
  readonly max: number
  readonly step?: number
  readonly unit?: string
}
export const slider = (path: Path, range: Range): DiagramNode => ({
  type: 'Slider',
  ...bound(path),
  ...range,
})

interface Measure {
  readonly value: number | Path
  /** What is shown is `value × scale + offset`. */
  readonly scale?: number
  readonly offset?: number
  readonly max: number
  readonly unit?: string
}
export const metric = (label: string, { value, ...rest }: Measure): DiagramNode => ({
  type: 'MetricBar',
  label,
  value: typeof value === 'number' ? value : { '@path': value },
  ...rest,
})

/** Values and what stands on the tabs. */
export const tabs = (path: Path, labels: Said): DiagramNode => ({
  type: 'ChoiceTabs',
  ...bound(path),
  options: Object.entries(labels).map(([value, label]) => ({ value, label })),
})

/** Shown while a choice or a slider has this value. */
export const panel = (path: Path, equals: string | number, child: DiagramNode): DiagramNode => ({
  type: 'ConditionalPanel',
  ...bound(path),
  equals,
  child,
})

/** What a choice shows at each of its values. */
export const panels = (path: Path, children: Readonly<Record<string, DiagramNode>>): readonly DiagramNode[] =>
  Object.entries(children).map(([equals, child]) => panel(path, equals, child))

/** With both ends. */
export const valuesFrom = (min: number, max: number, step = 1): readonly number[] =>
  Array.from({ length: Math.round((max - min) / step) + 1 }, (_, at) => min + at * step)

export const chart = (title: string, bars: Readonly<Record<string, number>>): DiagramNode => ({
  type: 'ComparisonChart',
  title,
  series: Object.entries(bars).map(([label, value]) => ({ label, value: rounded(value) })),
})

export const hierarchy = (levels: Said): DiagramNode => ({
  type: 'HierarchyStack',
  levels: Object.entries(levels).map(([label, value]) => ({ label, value })),
})

export const flow = (...steps: string[]): DiagramNode => ({
  type: 'FlowStepList',
  steps: steps.map((label) => ({ label })),
})

type Side = readonly [title: string, body: string]
/** Tabs with the values `left` and `right` choose a side. */
export const compare = (left: Side, right: Side, path?: Path): DiagramNode => ({
  type: 'SplitCompare',
  ...(path && bound(path)),
  left: { title: left[0], body: left[1] },
  right: { title: right[0], body: right[1] },
})

/** Labels and the value that each stands for. */
export const stage = (
  path: Path,
  layout: 'hub_spoke' | 'grid_2x2' | 'pipeline',
  nodes: Said,
): DiagramNode => ({
  type: 'DiagramStage',
  ...bound(path),
  layout,
  nodes: Object.entries(nodes).map(([label, select_value], at) => ({ id: `${at}`, label, select_value })),
})

/** To two digits. */
export function rounded(value: number): number {
  return Number(value.toFixed(2))
}
