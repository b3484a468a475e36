import { isScriptless } from '../is_scriptless.ts'
import { report } from '../world.ts'
import { passOn } from './typed_ahead.ts'
import { reportWindowKey } from './window_keys.ts'

export function reportKey(event: KeyboardEvent): void {
  const isForBrowser = mayBeShortcut(event)
  if ((isForBrowser && reportWindowKey(event)) || passOn(event) || !isForBrowser) return
  const { key, code, ctrlKey, altKey, shiftKey, metaKey, repeat } = event
  const tell = () =>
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
  // The page's own listeners run after this one.
  if (isScriptless()) tell()
  else setTimeout(tell)
}

/** What a person types stays in the page. AltGr types letters, and some systems report it as Ctrl+Alt. */
function mayBeShortcut(event: KeyboardEvent): boolean {
  if (event.isComposing || event.getModifierState('AltGraph')) return false
  if (/^(Control|Alt|Shift|Meta)$/.test(event.key)) return false
  return event.ctrlKey || event.altKey || event.metaKey || /^(Escape|F\d+|Browser\w+)$/.test(event.key)
}
