// Before the first check is made.
import './checks_without_eval.ts'
import { Diagram, type DiagramComponent, type DiagramNode } from '../../../../protocol/learning/diagram.ts'

/** A component of an explainer, with what follows from its place. */
export interface SurfacePart {
  readonly node: DiagramComponent
  /** Of the value that it shows and changes. Parts with the same one follow each other. */
  readonly path: string
  /** What stands for each of its choices, where they have no values of their own. */
  readonly choice: (at: number) => string
  readonly parts: readonly SurfacePart[]
}

export type SurfaceValue = string | number
/** By path. A map, because the names come from the content. */
export type SurfaceValues = ReadonlyMap<string, SurfaceValue>

export interface Surface {
  readonly root: SurfacePart
  /** What is chosen before anybody has touched it. */
  readonly values: SurfaceValues
}

/** None for what can't be shown as a whole, or not without danger. */
export function readSurface(diagram: unknown): Surface | undefined {
  const checked = Diagram.safeParse(diagram)
  if (!checked.success) return undefined
  const values = new Map<string, SurfaceValue>()
  let count = 0

  const read = (anyNode: DiagramNode, id: string): SurfacePart => {
    const node = anyNode as DiagramComponent
    const choice = (at: number) => `${id}-${at}`
    const path = ('data_path' in node && node.data_path?.['@path']) || `/${id}`
    const start = startOf(node, choice)
    // Whoever comes first decides.
    if (start !== undefined && !values.has(path)) values.set(path, start)
    return { node, path, choice, parts: childrenOf(node).map((child) => read(child, `node-${count++}`)) }
  }
  return { root: read(checked.data, 'root'), values }
}

function childrenOf(node: DiagramComponent): readonly DiagramNode[] {
  if ('children' in node) return node.children
  return 'child' in node ? [node.child] : []
}

function startOf(node: DiagramComponent, choice: (at: number) => string): SurfaceValue | undefined {
  switch (node.type) {
    case 'Slider':
      return node.value
    case 'ChoiceTabs':
      return node.options[0]?.value
    case 'ConditionalPanel':
      return node.equals
    case 'SplitCompare':
      return 'left'
    case 'DiagramStage':
      return node.nodes[0]?.select_value
    case 'ComparisonChart':
    case 'HierarchyStack':
    case 'FlowStepList':
      return choice(0)
    default:
      return undefined
  }
}

/** The step that is nearest, without the dust of binary fractions. */
export function nearestStep(value: number, { min, step = 1 }: { min: number; step?: number | undefined }) {
  return withoutDust(min + Math.round((value - min) / step) * step)
}

export function withoutDust(value: number): number {
  return Number(value.toFixed(10))
}

export function isSameValue(a: unknown, b: unknown): boolean {
  return typeof a === 'number' && typeof b === 'number' ? Math.abs(a - b) < 1e-9 : a === b
}
