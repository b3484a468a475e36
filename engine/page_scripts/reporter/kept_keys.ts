import { onRootReplaced } from '../listen.ts'
import { report } from '../world.ts'

/**
 * A page that writes itself anew erases all listeners. What it adds in the same breath comes before ours from then on,
 * and may keep every key from them. Many editors write their frame so, and hardly any keeps one: a copy of the key that
 * closes a tab tells, and goes no further than to us.
 */
export function watchForKeptKeys(): void {
  onRootReplaced(() => {
    let isKept = true
    const hear = (event: Event) => {
      event.stopImmediatePropagation()
      isKept = false
    }
    addEventListener('keydown', hear, { capture: true })
    const copy = new KeyboardEvent('keydown', { key: 'F4', code: 'F4', ctrlKey: true })
    ;(document.documentElement ?? document).dispatchEvent(copy)
    removeEventListener('keydown', hear, { capture: true })
    if (isKept) report('keepsKeys', null)
  })
}
