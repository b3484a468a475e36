import { report } from '../world.ts'

/** Fields with a calendar or the like. */
export const calendarFields =
  'input:is([type="date"], [type^="datetime"], [type="month"], [type="week"], [type="time"], [type="color"])'
let open: Element | undefined

export function noteOpenList(event: Event): void {
  const [target] = event.composedPath()
  if (target instanceof Element && target.matches(`select, ${calendarFields}`)) followList(target)
}

/**
 * While it is open, it keeps every key from the page and from us, and what it has no use for, the engine takes for our whole
 * window. Nothing tells of its end.
 */
export function followList(field: Element, whenClosed = () => {}): void {
  requestAnimationFrame(() => {
    if (!field.matches(':open')) return whenClosed()
    if (open) return
    open = field
    report('listOpen', true)
    followOpenList(whenClosed)
  })
}

function followOpenList(whenClosed: () => void): void {
  if (open?.matches(':open')) return void requestAnimationFrame(() => followOpenList(whenClosed))
  open = undefined
  report('listOpen', false)
  whenClosed()
}
