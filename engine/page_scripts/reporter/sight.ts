import { world } from '../world.ts'
import { calendarFields } from './open_list.ts'

/** How large a page is seen, and which part of it. `left` and `top` are the corner of the frame that asks. */
export interface Sight {
  readonly left: number
  readonly top: number
  readonly scale: number
  readonly offsetLeft: number
  readonly offsetTop: number
  readonly width: number
  readonly height: number
}

/** How much larger or smaller our window draws the page. */
let drawnScale = 1
world.answer('drawnScale', (scale) => {
  drawnScale = scale as number
})

let sightFromFrame: Sight | undefined
let asking: Promise<void> | undefined

export function currentSight(): Sight | undefined {
  return window === top ? sightOfPage({ left: 0, top: 0 }) : sightFromFrame
}

/** With what has been asked last, for whoever can wait. */
export async function latestSight(): Promise<Sight | undefined> {
  await (asking ?? ask())
  return sightFromFrame
}

function sightOfPage(corner: Pick<Sight, 'left' | 'top'>): Sight {
  const { scale, offsetLeft, offsetTop } = visualViewport as VisualViewport
  return {
    ...corner,
    scale: scale * drawnScale,
    offsetLeft,
    offsetTop,
    width: innerWidth,
    height: innerHeight,
  }
}

/** A frame has to ask the pages around it, and in time: what is pressed there opens at once. */
export function askForSight(event: Event): void {
  if (window === top) return
  const [field] = event.composedPath()
  const isNeeded = field instanceof Element && field.matches(`select, ${calendarFields}`)
  if (!isNeeded && sightFromFrame) return
  void ask()
}

function ask(): Promise<void> {
  asking = world.ask('sightFromFrame', { left: 0, top: 0 }).then(
    (sight) => {
      sightFromFrame = (sight as Sight | null) ?? undefined
    },
    () => {},
  )
  return asking
}

world.answer('sightFromFrame', (asked) => {
  const { element, left, top: above } = asked as Pick<Sight, 'left' | 'top'> & { readonly element: Element }
  const box = element.getBoundingClientRect()
  const { paddingLeft, paddingTop } = getComputedStyle(element)
  const corner = {
    left: left + box.left + element.clientLeft + Number.parseFloat(paddingLeft),
    top: above + box.top + element.clientTop + Number.parseFloat(paddingTop),
  }
  return window === top ? sightOfPage(corner) : world.ask('sightFromFrame', corner)
})
