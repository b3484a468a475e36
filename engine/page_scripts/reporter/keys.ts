import { report } from '../world.ts'
import { reportWindowKey } from './window_keys.ts'

export function reportKey(event: KeyboardEvent): void {
  if (!mayBeShortcut(event) || reportWindowKey(event)) return
  const { key, code, ctrlKey, altKey, shiftKey, metaKey, repeat } = event
  // The page's own listeners run after this one.
  setTimeout(() => {
    report('key', {
      key,
      code,
      ctrlKey,
      altKey,
      shiftKey,
      metaKey,
      repeat,
      handled: event.defaultPrevented,
    })
  })
}

/** What a person types stays in the page. AltGr types letters, and some systems report it as Ctrl+Alt. */
function mayBeShortcut(event: KeyboardEvent): boolean {
  if (event.isComposing || event.getModifierState('AltGraph')) return false
  if (/^(Control|Alt|Shift|Meta)$/.test(event.key)) return false
  return event.ctrlKey || event.altKey || event.metaKey || /^(Escape|F\d+|Browser\w+)$/.test(event.key)
}
