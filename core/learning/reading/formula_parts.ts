import { beginsPoint } from './list_points.ts'
import { hasWord, type Line } from './pdf_lines.ts'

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
    const size = Math.max(line.size, last?.size ?? 0)
    const isText = hasWord.test(line.text)
    if (isText || beginsPoint(line.text) || Math.abs(step) > furthest * size) end()
    if (isText) continue
    if (last && step < -leastRise * size && line.left > last.left) isBuilt = true
    formula.push(line)
  }
  end()
  return parts
}
