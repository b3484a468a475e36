import type { EdgeColors } from '../../protocol/page_reports.ts'
import { parseColor } from './edge_colors/parse_color.ts'
import { report, world } from './world.ts'

/** Pages often fade to another colour; one look after the last change is enough. */
const settleMs = 150
const changes = ['load', 'scroll', 'resize', 'transitionend']
let rootChanges: MutationObserver | undefined
let last: EdgeColors | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/** Layout is read only while somebody wants to know. */
function observe(wanted: boolean): void {
  if (wanted === (rootChanges !== undefined)) return
  for (const type of changes) {
    const change = wanted ? addEventListener : removeEventListener
    change(type, lookSoon, { capture: true, passive: true })
  }
  rootChanges?.disconnect()
  rootChanges = wanted ? new MutationObserver(lookSoon) : undefined
  // Sites switch their theme with a class or style on one of these two.
  for (const element of [document.documentElement, document.body]) {
    if (element) rootChanges?.observe(element, { attributeFilter: ['class', 'style', 'data-theme'] })
  }
  last = undefined
  if (wanted) lookSoon()
  else clearTimeout(timer)
}

function lookSoon(): void {
  clearTimeout(timer)
  // Behind a frame the layout is fresh, and reading it costs nothing more.
  timer = setTimeout(() => requestAnimationFrame(() => setTimeout(look)), settleMs)
}

function look(): void {
  if (!rootChanges) return
  const colors: EdgeColors = [edgeColor(1), edgeColor(innerHeight - 2)]
  if (last && colors.every((color, index) => color === last?.[index])) return
  last = colors
  report('edgeColors', colors)
}

/** The colour that most of a line across the page shows. */
function edgeColor(y: number): number | null {
  const [left = null, middle = null, right = null] = [0.05, 0.5, 0.95].map((part) =>
    colorAt(innerWidth * part, y),
  )
  return left === right ? left : middle
}

function colorAt(x: number, y: number): number | null {
  const layers = []
  for (const element of document.elementsFromPoint(x, y)) {
    const painted = paintedBy(element)
    if (!painted) continue
    const { opacity } = getComputedStyle(element)
    const { backgroundColor, backgroundImage } = getComputedStyle(painted)
    if (backgroundImage !== 'none' || element.matches('img, video, canvas, iframe')) return null
    const [red, green, blue, alpha] = parseColor(backgroundColor)
    layers.push({ color: [red, green, blue], alpha: alpha * Number(opacity) })
    if (layers.at(-1)?.alpha === 1) break
  }
  const [red = 0, green = 0, blue = 0] = layers
    .reverse()
    .reduce(
      (below, { color, alpha }) => below.map((part, index) => part + ((color[index] ?? 0) - part) * alpha),
      canvasColor(),
    )
    .map(Math.round)
  return (0xff000000 | (red << 16) | (green << 8) | blue) >>> 0
}

/** Whose background is seen there: a root without one shows that of the body, which then has none in its own place. */
function paintedBy(element: Element): Element | undefined {
  const { body, documentElement: root } = document
  if (!body || (element !== root && element !== body)) return element
  const { backgroundColor, backgroundImage } = getComputedStyle(root)
  const isBare = backgroundImage === 'none' && parseColor(backgroundColor)[3] === 0
  if (!isBare) return element
  return element === root ? body : undefined
}

/** What the engine paints behind a page without a background. */
function canvasColor(): number[] {
  const allowsDark = getComputedStyle(document.documentElement).colorScheme.includes('dark')
  return allowsDark && matchMedia('(prefers-color-scheme: dark)').matches ? [18, 18, 18] : [255, 255, 255]
}

world.answer('observeEdgeColors', (wanted) => observe(wanted === true))

/** Every new document asks, so the window need not tell each of them. */
addEventListener('DOMContentLoaded', () => {
  world.ask('observesEdgeColors').then(
    (wanted) => observe(wanted === true),
    () => {},
  )
})
