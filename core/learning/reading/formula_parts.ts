import { beginsPoint } from './list_points.ts'
import { hasWord, hasWords, type Line } from './pdf_lines.ts'

/** In letters. A sum has its limits above and below it. */
const [furthest, leastRise] = [2.4, 0.3]

/**
 * A fraction goes up, down and back up to the rest of its formula, and each time that looks like a new line. Each of
 * these leads to the one with which its formula begins.
 */
export function formulaParts(lines: readonly Line[]): ReadonlyMap<Line, Line> {
  const parts = new Map<Line, Line>()
  let formula: Line[] = []
  let isBuilt = false
  const end = () => {
    const [first, ...rest] = formula
    if (first && isBuilt) for (const part of rest) parts.set(part, first)
    formula = []
    isBuilt = false
  }
  for (const line of lines) {
    const last = formula.at(-1)
    const step = last ? line.base - last.base : 0
    const size = Math.max(line.size, ...formula.map((part) => part.size))
    const isFurtherOn = last !== undefined && line.left > last.left
    const isText = (isFurtherOn ? hasWords : hasWord).test(line.text)
    // A dot may also stand between two factors.
    const isPoint = beginsPoint(line.text) && !isFurtherOn
    if (isText || isPoint || Math.abs(step) > furthest * size) end()
    if (isText) continue
    if (isFurtherOn && step < -leastRise * size) isBuilt = true
    formula.push(line)
  }
  end()
  return parts
}
