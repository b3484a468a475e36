import { onRootReplaced } from '../listen.ts'
import { report } from '../world.ts'

/** No page can guess it, so none can answer it either. */
const probe = `vexlan${Math.random()}`
let isHeard = false
const hear = () => {
  isHeard = true
}

/**
 * A page that writes itself anew erases all listeners. What it adds in the same breath comes before ours from then on,
 * and may keep every key from them.
 */
export function watchOverListeners(): void {
  addEventListener(probe, hear)
  onRootReplaced(() => {
    isHeard = false
    dispatchEvent(new Event(probe))
    if (isHeard) return
    addEventListener(probe, hear)
    report('listenersErased', null)
  })
}
