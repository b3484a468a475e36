/** Places in the window bar, in pixels. `position` counts its entries: 2.5 lies between the third and the fourth. */
interface BarState {
  /** What the entries take, once they have been measured. */
  readonly widths: readonly number[]
  readonly position: number
  /** From 0, with two entries, to 1, with something of those beside them. */
  readonly expansion: number
  readonly barWidth: number
}

export interface BarLayout {
  readonly capsuleWidth: number
  /** From the capsule to the button beside it. */
  readonly buttonGap: number
  /** Where the row of entries begins, from the capsule's left edge. */
  readonly rowLeft: number
  /** Over how much of its edges the row fades: there is more of it than is seen. */
  readonly edgeFade: number
  /** The mark under the current entry, from the same edge. None before the entries have been measured. */
  readonly mark: { readonly left: number; readonly width: number } | undefined
}

const buttonSize = 44
/** What is left of the gap when the capsule has grown into it: the buttons stay where a finger has seen them. */
const narrowGap = 8
export const entryGap = 2
const padding = 3

export function layOutWindowBar({ widths, position, expansion, barWidth }: BarState): BarLayout {
  const gap = clamp((barWidth - 2 * buttonSize - 152 - 2 * padding) / 2, 0, 26)
  const room = clamp(barWidth - 2 * (buttonSize + gap), 0, barWidth)
  if (widths.length === 0)
    return { capsuleWidth: room, buttonGap: gap, rowLeft: padding, edgeFade: 0, mark: undefined }
  const row = new EntryRow(widths)
  const collapsedWidth = clamp(row.widthOfPair(position) + 2 * padding, 0, room)
  const missing = Math.max(row.width + 2 * padding - collapsedWidth, 0)
  const growth = expansion * Math.min(missing / 2, Math.max(gap - narrowGap, 0))
  const capsuleWidth = collapsedWidth + 2 * growth
  const inner = Math.max(capsuleWidth - 2 * padding, 1)
  const scroll = mix(row.collapsedScroll(position, inner), row.expandedScroll(position, inner), expansion)

  const markWidth = Math.min(row.widthAt(position), inner)
  const markLeft = clamp(row.offsetAt(position) - scroll, 0, inner - markWidth)
  return {
    capsuleWidth,
    buttonGap: gap - growth,
    rowLeft: padding - scroll,
    edgeFade: row.width > inner ? 40 * expansion : 0,
    mark: { left: padding + markLeft, width: markWidth },
  }
}

/** How far a finger moves from one entry to the next. */
export function entrySpacing(widths: readonly number[], position: number): number {
  if (widths.length === 0) return 88
  if (widths.length === 1) return (widths[0] as number) + entryGap
  const row = new EntryRow(widths)
  const left = Math.min(Math.floor(clamp(position, 0, widths.length - 1)), widths.length - 2)
  return row.centreAt(left + 1) - row.centreAt(left)
}

/** The entries side by side. Between two of them everything lies between the two. */
class EntryRow {
  readonly #widths: readonly number[]
  readonly #offsets: readonly number[]
  readonly width: number

  constructor(widths: readonly number[]) {
    this.#widths = widths
    let end = 0
    this.#offsets = widths.map((width) => {
      const offset = end
      end += width + entryGap
      return offset
    })
    this.width = end - entryGap
  }

  widthAt(position: number): number {
    return this.#between(this.#widths, position)
  }

  offsetAt(position: number): number {
    return this.#between(this.#offsets, position)
  }

  centreAt(position: number): number {
    return this.offsetAt(position) + this.widthAt(position) / 2
  }

  /** The current entry with the one before it, at the start with the one after it. */
  widthOfPair(position: number): number {
    const last = this.#widths.length - 1
    const first = clamp(clamp(Math.round(position), 0, last) - 1, 0, Math.max(last - 1, 0))
    return this.#widths.slice(first, first + 2).reduce((sum, width) => sum + width + entryGap, -entryGap)
  }

  /** The entry before the current one begins at the left edge, as long as the current one is seen whole. */
  collapsedScroll(position: number, room: number): number {
    if (room >= this.width) return (this.width - room) / 2
    const within = (scroll: number) => clamp(scroll, 0, this.width - room)
    const end = this.offsetAt(position) + this.widthAt(position)
    return clamp(this.offsetAt(position - 1), within(end - room), within(this.offsetAt(position)))
  }

  expandedScroll(position: number, room: number): number {
    if (room >= this.width) return (this.width - room) / 2
    return clamp(this.centreAt(position) - room / 2, 0, this.width - room)
  }

  #between(values: readonly number[], position: number): number {
    const at = clamp(position, 0, values.length - 1)
    const left = values[Math.floor(at)] as number
    return mix(left, values[Math.ceil(at)] as number, at % 1)
  }
}

function clamp(value: number, lowest: number, highest: number): number {
  return Math.max(Math.min(value, highest), lowest)
}

function mix(from: number, to: number, progress: number): number {
  return from + (to - from) * progress
}
