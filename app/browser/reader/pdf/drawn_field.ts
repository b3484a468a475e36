import { brokenLines } from './broken_lines.ts'
import type { DrawnLetters } from './drawn_letters.ts'

/** As the library describes a field that has text. */
export interface TextField {
  readonly id: string
  readonly rect: readonly [number, number, number, number]
  readonly rotation: number
  readonly multiLine?: boolean
  readonly comb?: boolean
  readonly maxLen?: number
  readonly textAlignment?: number | null
  readonly options?: readonly { readonly exportValue: string; readonly displayValue: string }[]
  readonly defaultAppearanceData?: { readonly fontSize: number; readonly fontColor: Iterable<number> }
  readonly backgroundColor: Iterable<number> | null
  readonly borderColor: Iterable<number> | null
  readonly borderStyle: { readonly width: number }
}

const [padding, lineHeight, textOfManyLines, leastSize] = [2, 1.35, 12, 4]
/** How far the middle of the letters stands above the line that they stand on, in parts of their size. */
const middle = 0.36

/** Of a field as others see it: its box, and what draws it there. */
interface DrawnField {
  readonly box: string
  readonly drawing: string
}

export function drawField(field: TextField, text: string, letters: DrawnLetters): DrawnField {
  const { rect, rotation, multiLine, comb, maxLen = 0, textAlignment, defaultAppearanceData: look } = field
  const [across, up] = [rect[2] - rect[0], rect[3] - rect[1]]
  const [width, height] = rotation % 180 === 0 ? [across, up] : [up, across]
  const shown = field.options?.find(({ exportValue }) => exportValue === text)?.displayValue ?? text
  const room = { width: width - 2 * padding, height: height - padding }
  const { size, lines } = multiLine
    ? manyLines(shown, look?.fontSize, room, letters)
    : oneLine(shown.replace(/\s+/g, ' '), look?.fontSize, room, letters)
  const top = multiLine ? height - padding / 2 : height / 2 + (lineHeight * size) / 2
  const drawn = lines.map((line, index) => {
    const y = top - (index + 0.5) * lineHeight * size - middle * size
    const free = room.width - letters.widthOf(line) * size
    if (!comb) return letters.write(line, { x: padding + (free * (textAlignment ?? 0)) / 2, y, size })
    const box = width / maxLen
    return [...line]
      .map((sign, at) =>
        letters.write(sign, { x: (at + 0.5) * box - (letters.widthOf(sign) * size) / 2, y, size }),
      )
      .join('\n')
  })
  const colour = colourOf(look?.fontColor ?? [0, 0, 0])
  return {
    box: `/BBox [0 0 ${width} ${height}] ${matrices[rotation]?.(across, up) ?? ''}`,
    drawing: `${frameOf(field, width, height)}
/Tx BMC q 0 0 ${width} ${height} re W n BT ${colour} rg\n${drawn.join('\n')}\nET Q EMC`,
  }
}

const matrices: Readonly<Record<number, (across: number, up: number) => string>> = {
  90: (across) => `/Matrix [0 1 -1 0 ${across} 0]`,
  180: (across, up) => `/Matrix [-1 0 0 -1 ${across} ${up}]`,
  270: (_, up) => `/Matrix [0 -1 1 0 0 ${up}]`,
}

interface Room {
  readonly width: number
  readonly height: number
}

/** Without a size of its own, a text is as large as its field allows. */
function oneLine(text: string, ownSize = 0, room: Room, letters: DrawnLetters) {
  const highest = room.height / lineHeight
  const size = Math.min(ownSize || room.width / letters.widthOf(text), highest)
  return { size, lines: [text] }
}

function manyLines(text: string, ownSize = 0, room: Room, letters: DrawnLetters) {
  let size = ownSize || textOfManyLines
  const widthOf = (line: string) => letters.widthOf(line) * size
  let lines = brokenLines(text, room.width, widthOf)
  while (!ownSize && size > leastSize && lines.length * lineHeight * size > room.height) {
    size -= 0.5
    lines = brokenLines(text, room.width, widthOf)
  }
  return { size, lines }
}

function frameOf(field: TextField, width: number, height: number): string {
  const { backgroundColor, borderColor, borderStyle } = field
  const box = `0 0 ${width} ${height} re`
  const ground = backgroundColor ? `${colourOf(backgroundColor)} rg ${box} f` : ''
  const border =
    borderColor && borderStyle.width > 0 ? `${colourOf(borderColor)} RG ${borderStyle.width} w ${box} S` : ''
  return `q ${ground} ${border} Q`
}

function colourOf(parts: Iterable<number>): string {
  return Array.from(parts, (part) => (part / 255).toFixed(3)).join(' ')
}
