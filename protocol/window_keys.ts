/** What a person means by a key that the engine would take for itself. */
export type WindowCommand =
  | 'reload'
  | 'reloadFromOrigin'
  | 'closeTab'
  | 'newTab'
  | 'newWindow'
  | 'newPrivateTab'
  /** There is nothing of ours for it yet. */
  | 'none'

/**
 * With these the engine would load our whole window anew or close it, and all pages with it, or open windows of its own
 * beside it. `Main` is the key that shortcuts have on the system: Control, or Command on a Mac.
 */
const commands: Readonly<Record<string, WindowCommand>> = {
  F5: 'reload',
  'Main+F5': 'reloadFromOrigin',
  'Shift+F5': 'reloadFromOrigin',
  'Main+R': 'reload',
  'Main+Shift+R': 'reloadFromOrigin',
  'Main+F4': 'closeTab',
  'Main+W': 'closeTab',
  'Main+T': 'newTab',
  'Main+N': 'newWindow',
  'Main+Shift+N': 'newPrivateTab',
  F1: 'none',
  'Main+H': 'none',
  'Main+J': 'none',
  'Main+U': 'none',
  'Main+Shift+Delete': 'none',
  'Main+Shift+O': 'none',
  'Main+Shift+T': 'none',
  'Main+Shift+W': 'none',
}

interface KeyPress {
  readonly key: string
  readonly code: string
  readonly ctrlKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly metaKey: boolean
}

export function windowCommandOf(press: KeyPress, isMac: boolean): WindowCommand | undefined {
  const { key, code, altKey, shiftKey } = press
  const [main, other] = isMac ? [press.metaKey, press.ctrlKey] : [press.ctrlKey, press.metaKey]
  if (altKey || other) return undefined
  // Where the keyboard writes no Latin letters, the engine goes by the place of the key.
  const name = /^\P{ASCII}/u.test(key) ? code.replace(/^Key/, '') : key
  return commands[
    `${main ? 'Main+' : ''}${shiftKey ? 'Shift+' : ''}${name.length === 1 ? name.toUpperCase() : name}`
  ]
}
