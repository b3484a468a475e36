import { clamp, mix } from '../../../design/motion/interpolate.ts'

/** Places in the window bar, in pixels. `position` counts its entries: 2.5 lies between the third and the fourth. */
interface BarState {
  /** What the entries take, once they have been measured. */
  readonly widths: readonly number[]
  readonly position: number
  readonly barWidth: number
}

interface BarLayout {
  readonly capsuleWidth: number
  /** From the capsule to the button beside it. */
  readonly buttonGap: number
  /** Where the row of entries begins, from the capsule's left edge. */
  readonly rowLeft: number
  /** Over how much of its left and right edge the row fades where it goes on, never over the current entry. */
  readonly fades: readonly [left: number, right: number]
  /** The mark under the current entry, from the same edge. None before the entries have been measured. */
  readonly mark: { readonly left: number; readonly width: number } | undefined
}

const buttonSize = 44
const [narrowGap, wideGap] = [8, 26]
const entryGap = 2
const padding = 3
const longestFade = 40

/** As many entries as there is room for, with the current one in the middle where they are more. */
export function layOutWindowBar({ widths, position, barWidth }: BarState): BarLayout {
  const row = new EntryRow(widths)
  const wanted = widths.length === 0 ? barWidth : row.width + 2 * padding
  const buttonGap = clamp((barWidth - 2 * buttonSize - wanted) / 2, narrowGap, wideGap)
  const capsuleWidth = clamp(barWidth - 2 * (buttonSize + buttonGap), 0, wanted)
  if (widths.length === 0)
    return { capsuleWidth, buttonGap, rowLeft: padding, fades: [0, 0], mark: undefined }
  const inner = Math.max(capsuleWidth - 2 * padding, 1)
  const hidden = row.width - inner
  const scroll = clamp(row.centreAt(position) - inner / 2, 0, hidden)

  const width = Math.min(row.widthAt(position), inner)
  const left = clamp(row.offsetAt(position) - scroll, 0, inner - width)
  return {
    capsuleWidth,
    buttonGap,
    rowLeft: padding - scroll,
    fades: [
      Math.min(longestFade, scroll, left),
      Math.min(longestFade, hidden - scroll, inner - left - width),
    ],
    mark: { left: padding + left, width },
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

  #between(values: readonly number[], position: number): number {
    const at = clamp(position, 0, values.length - 1)
    const left = values[Math.floor(at)] as number
    return mix(left, values[Math.ceil(at)] as number, at % 1)
  }
}
