import type { EdgeColors } from '../../protocol/page_reports.ts'
import { parseColor } from './edge_colors/parse_color.ts'
import { report, world } from './world.ts'

/** Pages often fade to another colour; one look after the last change is enough. */
const settleMs = 150
/** Hearing of each change would slow pages down that change much. So we look again by ourselves, ever more seldom. */
const pausesMs = { shortest: 500, longest: 4000 }
const darkTheme = matchMedia('(prefers-color-scheme: dark)')
const rootChanges = new MutationObserver(lookSoon)
let isWanted = false
let last: EdgeColors | undefined
/** Seen once, and maybe those of a notice that is gone in a moment. A bar that stays is seen again. */
let floating: { readonly colors: EdgeColors; readonly sinceMs: number } | undefined
let pauseMs = pausesMs.shortest
let timer: ReturnType<typeof setTimeout> | undefined

/** Layout is read only while somebody wants to know. */
function observe(wanted: boolean): void {
  if (wanted === isWanted) return
  isWanted = wanted
  const change = wanted ? addEventListener : removeEventListener
  for (const type of ['load', 'scroll', 'resize', 'transitionend', 'animationend', 'pointerup', 'keyup'])
    change(type, lookSoon, { capture: true, passive: true })
  rootChanges.disconnect()
  last = undefined
  clearTimeout(timer)
  if (!wanted) return
  // Sites switch their theme with an attribute of one of these two.
  for (const element of [document.documentElement, document.body])
    if (element) rootChanges.observe(element, { attributes: true })
  lookSoon()
}

function lookSoon(): void {
  pauseMs = pausesMs.shortest
  lookAfter(settleMs)
}

function lookAfter(delayMs: number): void {
  clearTimeout(timer)
  timer = setTimeout(lookBehindFrame, delayMs)
}

/** The layout is fresh there, and reading it costs nothing more. */
function lookBehindFrame(): void {
  requestAnimationFrame(() => setTimeout(look))
}

function look(): void {
  if (!isWanted) return
  tellColors()
  lookAfter(pauseMs)
  pauseMs = Math.min(pauseMs * 2, pausesMs.longest)
}

function tellColors(): void {
  const places = [1, innerHeight - 2]
  const colors = places.map(edgeColor) as unknown as EdgeColors
  if (isSame(colors, last)) {
    floating = undefined
    return
  }
  const isSeenLong =
    floating && isSame(colors, floating.colors) && performance.now() - floating.sinceMs >= pausesMs.shortest
  if (isSeenLong || !places.some(isFloating)) {
    last = colors
    report('edgeColors', colors)
  } else if (!isSame(colors, floating?.colors)) {
    floating = { colors, sinceMs: performance.now() }
    pauseMs = pausesMs.shortest
  }
}

function isSame(colors: EdgeColors, known: EdgeColors | undefined): boolean {
  return colors.every((color, index) => color === known?.[index])
}

function isFloating(y: number): boolean {
  let element = document.elementFromPoint(innerWidth / 2, y)
  while (element && !/fixed|absolute/.test(getComputedStyle(element).position))
    element = element.parentElement
  return element !== null
}

/** The colour that most of a line across the page shows. */
function edgeColor(y: number): number | null {
  const [left = null, middle = null, right = null] = [0.05, 0.5, 0.95].map((part) =>
    colorAt(innerWidth * part, y),
  )
  return left === right ? left : middle
}

const pictures = 'img, video, canvas, iframe, frame, embed, object'

function colorAt(x: number, y: number): number | null {
  const layers = []
  for (const element of document.elementsFromPoint(x, y)) {
    const painted = paintedBy(element)
    if (!painted) continue
    const { opacity } = getComputedStyle(element)
    const isBeside = element.matches(':modal') && !isWithin(element.getBoundingClientRect(), x, y)
    const { backgroundColor, backgroundImage } = getComputedStyle(painted, isBeside ? '::backdrop' : null)
    if (backgroundImage !== 'none' || element.matches(pictures)) return null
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

function isWithin({ left, right, top, bottom }: DOMRect, x: number, y: number): boolean {
  return left <= x && x < right && top <= y && y < bottom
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
  const { colorScheme } = getComputedStyle(document.documentElement)
  // What the page says beside its styles is not in them.
  const { content = '' } = document.querySelector<HTMLMetaElement>('meta[name="color-scheme" i]') ?? {}
  const allowsDark = /\bdark\b/i.test(colorScheme === 'normal' ? content : colorScheme)
  return allowsDark && darkTheme.matches ? [18, 18, 18] : [255, 255, 255]
}

world.answer('observeEdgeColors', (wanted) => observe(wanted === true))

/** Every new document asks, so the window need not tell each of them. */
function ask(): void {
  world.ask('observesEdgeColors').then(
    (wanted) => wanted === true && observe(true),
    () => {},
  )
}
// Until it has painted something, the page before is still seen. A blank one never does.
new PerformanceObserver(ask).observe({ type: 'paint', buffered: true })
addEventListener('DOMContentLoaded', ask)
darkTheme.addEventListener('change', () => isWanted && lookSoon())
