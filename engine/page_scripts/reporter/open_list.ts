import { report } from '../world.ts'

/** Those that open a list, a calendar or the like. */
const withList =
  'select, input:is([type="date"], [type^="datetime"], [type="month"], [type="week"], [type="time"], [type="color"])'
let open: Element | undefined

/**
 * While it is open, it keeps every key from the page and from us, and what it has no use for, the engine takes for our whole
 * window. Nothing tells of its end.
 */
export function noteOpenList(event: Event): void {
  const [target] = event.composedPath()
  if (!(target instanceof Element) || !target.matches(withList)) return
  requestAnimationFrame(() => {
    if (open || !target.matches(':open')) return
    open = target
    report('listOpen', true)
    followOpenList()
  })
}

function followOpenList(): void {
  if (open?.matches(':open')) return void requestAnimationFrame(followOpenList)
  open = undefined
  report('listOpen', false)
}
