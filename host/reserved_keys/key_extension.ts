import { isReserved, type WindowCommand, windowCommands } from '../../protocol/window_keys.ts'

/**
 * In a window such as ours, the engine gives every key to the page first, and a page that keeps it, or hangs, would keep
 * its own tab from being closed. Only the keys of extensions come before any page. So a small one of ours takes the
 * reserved keys and says which was pressed.
 */
export const publicKey = Buffer.from('the reserved keys of the window')
/** As the engine makes it out of the key, written out: the first use of a hash would hold up the start by 15 ms. */
export const extensionId = 'ojapgckgkdlelgppiligchgkhhljgeni'

/**
 * A list of a page that is open keeps all other keys from the page and from us, and the engine takes them for its own
 * search or print. So a second one takes them, and only as long as a list is open: each costs a process.
 */
export const listPublicKey = Buffer.from('the keys of the window while a list is open')
export const listExtensionId = 'ghjajelaginfnfgjjbcfoekpikipifof'

/** Extensions can't have the function keys. */
export const extensionKeys: ReadonlyMap<string, WindowCommand> = new Map(
  [...windowCommands(process.platform === 'darwin')].filter(
    ([name, command]) => isReserved(command) && !/F\d+$/.test(name),
  ),
)

export const listKeys: ReadonlyMap<string, WindowCommand> = new Map(
  [...windowCommands(process.platform === 'darwin')].filter(
    ([name, command]) => !isReserved(command) && /^(Control|Meta|Alt)\+(Shift\+)?[A-Z\d]$/.test(name),
  ),
)

const systems: Partial<Record<NodeJS.Platform, string>> = { darwin: 'mac', win32: 'windows' }

/** By itself, no extension gets the keys of the browser: the engine's preferences must say so before it starts. */
export const extensionKeyPreferences: Readonly<Record<string, object>> = {
  ...preferencesFor(extensionKeys, extensionId),
  ...preferencesFor(listKeys, listExtensionId),
}

function preferencesFor(keys: ReadonlyMap<string, WindowCommand>, extension: string): Record<string, object> {
  return Object.fromEntries(
    [...keys.keys()].map((name) => [
      `${systems[process.platform] ?? 'linux'}:${name.replace('Control', 'Ctrl').replace('Meta', 'Command')}`,
      { command_name: name, extension, global: false },
    ]),
  )
}

/** The function of ours that its worker calls. */
export const pressedBinding = 'vexlanKeyPressed'

/** Before the name of a key that was pressed in the developer tools. Their window has no tab. */
export const inTools = 'tools '

const worker = `chrome.commands.onCommand.addListener((key, tab) => {
  globalThis.${pressedBinding}?.((tab?.id < 0 ? '${inTools}' : '') + key)
})`

export const extensionFiles = filesOf(publicKey, extensionKeys, ['management'])
export const listExtensionFiles = filesOf(listPublicKey, listKeys, [])

function filesOf(
  key: Buffer,
  keys: ReadonlyMap<string, WindowCommand>,
  permissions: readonly string[],
): Readonly<Record<string, string>> {
  return {
    'worker.js': worker,
    'manifest.json': JSON.stringify({
      manifest_version: 3,
      name: 'Vexlan',
      version: '1',
      key: key.toString('base64'),
      permissions,
      background: { service_worker: 'worker.js' },
      commands: Object.fromEntries([...keys].map(([name, command]) => [name, { description: command }])),
    }),
  }
}
