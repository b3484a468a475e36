/**
 * What a person means by a key that belongs to the browser, and the keys themselves. The engine would take most of them
 * for our whole window: load it anew or close it, scale it, print our toolbar. So all stand here, also those that mean
 * nothing to us yet; a feature gives them something to do with `onWindowCommand`.
 *
 * `Main` is the key that shortcuts have on the system: Control, or Command on a Mac. Where the systems differ, `PC` and
 * `Mac` say which is meant.
 */
const keys = {
  /** No page ever has these, as in every browser. */
  reserved: {
    closeTab: ['Main+W', 'PC+F4'],
    newTab: ['Main+T'],
    newWindow: ['Main+N'],
    newPrivateTab: ['Main+Shift+N'],
    closeWindow: ['Main+Shift+W'],
    nextTab: ['Control+Tab', 'Control+PageDown'],
    previousTab: ['Control+Shift+Tab', 'Control+PageUp'],
  },
  /** A page may have a use of its own for these, and then keeps them. */
  offered: {
    reload: ['F5', 'Main+R'],
    reloadFromOrigin: ['Main+F5', 'Shift+F5', 'Main+Shift+R'],
    editAddress: ['Main+L', 'Alt+D', 'F6'],
    openSpotlight: ['Main+K', 'Main+Shift+K'],
    tab1: ['Main+1'],
    tab2: ['Main+2'],
    tab3: ['Main+3'],
    tab4: ['Main+4'],
    tab5: ['Main+5'],
    tab6: ['Main+6'],
    tab7: ['Main+7'],
    tab8: ['Main+8'],
    lastTab: ['Main+9'],
    // The plus sign needs Shift on some keyboards, and the engine takes the key for it without.
    zoomIn: ['Main++', 'Main+Shift++', 'Main+='],
    zoomOut: ['Main+-', 'Main+Shift+_'],
    resetZoom: ['Main+0'],
    print: ['Main+P', 'Main+Shift+P'],
    openDeveloperTools: ['F12', 'PC+Shift+I', 'PC+Shift+J', 'Main+Shift+C', 'Mac+Alt+I', 'Mac+Alt+J'],
    findInPage: ['Main+F'],
    findNext: ['Main+G', 'F3'],
    findPrevious: ['Main+Shift+G', 'Shift+F3'],
    savePage: ['Main+S'],
    showSource: ['PC+U', 'Mac+Alt+U'],
    openFile: ['Main+O'],
    reopenTab: ['Main+Shift+T'],
    goHome: ['Alt+Home'],
    showHistory: ['PC+H', 'Mac+Y'],
    askQuickQuestion: ['Main+J'],
    showDownloads: ['Mac+Shift+J'],
    addBookmark: ['Main+D'],
    bookmarkAllTabs: ['Main+Shift+D'],
    showBookmarks: ['PC+Shift+O', 'Mac+Alt+B'],
    clearBrowsingData: ['PC+Shift+Delete', 'Mac+Shift+Backspace'],
    showHelp: ['F1'],
    showTasks: ['Shift+Escape'],
    // The engine has a menu of its own at them, which would take our whole window for an app to print or uninstall.
    openMenu: ['Alt+F', 'Alt+E', 'F10'],
    focusBars: ['Alt+Shift+T', 'Shift+F6'],
    // It would ask whether the cursor should move through our bars.
    browseWithCaret: ['F7'],
  },
} as const

export type WindowCommand = keyof typeof keys.reserved | keyof typeof keys.offered

/** These go on as long as their key is held. */
const repeated: ReadonlySet<WindowCommand> = new Set([
  'nextTab',
  'previousTab',
  'zoomIn',
  'zoomOut',
  'findNext',
  'findPrevious',
])

/** Whoever presses these types on in a field of the window. */
const leadingToFields: ReadonlySet<WindowCommand> = new Set([
  'newTab',
  'newPrivateTab',
  'newWindow',
  'editAddress',
  'openSpotlight',
  'findInPage',
  'askQuickQuestion',
])

/** These show something else in place of the page, where no field waits for text. */
const leadingAway: ReadonlySet<WindowCommand> = new Set([
  'showHistory',
  'showDownloads',
  'showBookmarks',
  'clearBrowsingData',
])

const leadingToTabs: ReadonlySet<WindowCommand> = new Set([
  'nextTab',
  'previousTab',
  'tab1',
  'tab2',
  'tab3',
  'tab4',
  'tab5',
  'tab6',
  'tab7',
  'tab8',
  'lastTab',
])

interface KeyPress {
  readonly key: string
  readonly code: string
  readonly ctrlKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly metaKey: boolean
}

/** The keys of a system by the names that they have there, such as `Control+Shift+T`. */
export function windowCommands(isMac: boolean): ReadonlyMap<string, WindowCommand> {
  const entries = Object.entries({ ...keys.reserved, ...keys.offered }) as [
    WindowCommand,
    readonly string[],
  ][]
  // On a Mac, Alt writes letters.
  const isOfOthers = (name: string) => (isMac ? /^(PC\+|Alt\+(Shift\+)?[A-Z]$)/ : /^Mac\+/).test(name)
  return new Map(
    entries.flatMap(([command, names]) =>
      names
        .filter((name) => !isOfOthers(name))
        .map((name) => [name.replace(/^(Main|PC|Mac)\+/, isMac ? 'Meta+' : 'Control+'), command]),
    ),
  )
}

/** Made when the first key needs it: pages have many frames, and few of them ever see one. */
let commands: ReadonlyMap<string, WindowCommand> | undefined

export function windowCommandOf(press: KeyPress, isMac: boolean): WindowCommand | undefined {
  const { ctrlKey, altKey, metaKey, shiftKey } = press
  const held = [ctrlKey && 'Control', metaKey && 'Meta', altKey && 'Alt', shiftKey && 'Shift']
  commands ??= windowCommands(isMac)
  return commands.get([...held, nameOf(press)].filter(Boolean).join('+'))
}

/** The engine goes by the place of a key where it writes no Latin letter, and always for digits. */
function nameOf({ key, code }: KeyPress): string {
  const digit = /^Digit(\d)$/.exec(code)?.[1]
  const name = digit ?? (/^\P{ASCII}/u.test(key) ? code.replace(/^Key/, '') : key)
  return name.length === 1 ? name.toUpperCase() : name
}

export function isReserved(command: WindowCommand): boolean {
  return command in keys.reserved
}

export function isRepeated(command: WindowCommand): boolean {
  return repeated.has(command)
}

export function leadsToField(command: WindowCommand): boolean {
  return leadingToFields.has(command)
}

export function leadsAway(command: WindowCommand): boolean {
  return leadingAway.has(command)
}

export function leadsToTab(command: WindowCommand): boolean {
  return leadingToTabs.has(command)
}
