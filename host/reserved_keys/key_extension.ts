import { isReserved, type WindowCommand, windowCommands } from '../../protocol/window_keys.ts'

/**
 * In a window such as ours, the engine gives every key to the page first, and a page that keeps it, or hangs, would keep
 * its own tab from being closed. Only the keys of extensions come before any page. So a small one of ours takes the
 * reserved keys and says which was pressed.
 */
export const publicKey = Buffer.from('the reserved keys of the window')
/** As the engine makes it out of the key, written out: the first use of a hash would hold up the start by 15 ms. */
export const extensionId = 'ojapgckgkdlelgppiligchgkhhljgeni'

/** Extensions can't have the function keys. */
export const extensionKeys: ReadonlyMap<string, WindowCommand> = new Map(
  [...windowCommands(process.platform === 'darwin')].filter(
    ([name, command]) => isReserved(command) && !/F\d+$/.test(name),
  ),
)

const systems: Partial<Record<NodeJS.Platform, string>> = { darwin: 'mac', win32: 'windows' }

/** By itself, no extension gets the keys of the browser: the engine's preferences must say so before it starts. */
export const extensionKeyPreferences: Readonly<Record<string, object>> = Object.fromEntries(
  [...extensionKeys.keys()].map((name) => [
    `${systems[process.platform] ?? 'linux'}:${name.replace('Control', 'Ctrl').replace('Meta', 'Command')}`,
    { command_name: name, extension: extensionId, global: false },
  ]),
)

/** The function of ours that its worker calls. */
export const pressedBinding = 'vexlanKeyPressed'

/** Before the name of a key that was pressed in the developer tools. Their window has no tab. */
export const inTools = 'tools '

const worker = `chrome.commands.onCommand.addListener((key, tab) => {
  globalThis.${pressedBinding}?.((tab?.id < 0 ? '${inTools}' : '') + key)
})`

export const extensionFiles: Readonly<Record<string, string>> = {
  'worker.js': worker,
  'manifest.json': JSON.stringify({
    manifest_version: 3,
    name: 'Vexlan',
    version: '1',
    key: publicKey.toString('base64'),
    background: { service_worker: 'worker.js' },
    commands: Object.fromEntries(
      [...extensionKeys].map(([name, command]) => [name, { description: command }]),
    ),
  }),
}
