import type { ExtensionCommand, InstalledWebExtension } from '../../../../protocol/extensions.ts'
import type { KeyReport } from '../../../../protocol/page_reports.ts'
import { windowCommands } from '../../../../protocol/window_keys.ts'
import { addTabPageService } from '../../../browser/tabs/page_services.ts'
import { activeTabIdProvider } from '../../../browser/workspace/workspace.ts'
import { glassModalStack } from '../../../design/overlays/overlay_stack.ts'
import { store } from '../../../platform/store.ts'
import { letIntoTab, runAction } from '../../actions/run_action.ts'
import { showExtensionError } from '../../extension_errors.ts'
import { installedExtensionsProvider } from '../../installed/installed_extensions.ts'
import { extensionActionsProvider } from '../action/action_state.ts'
import type { WindowFamily } from '../family.ts'
import { tabFor } from '../tabs/tab_record.ts'
import { tellExtensions } from '../tell_extensions.ts'

const isMac = navigator.platform.startsWith('Mac')
const actionCommands = new Set(['_execute_action', '_execute_browser_action', '_execute_page_action'])

type KeyPress = Pick<KeyReport, 'key' | 'code' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>

/** `Control+Shift+Y`, as our own keys are named. Empty for what is none here. */
function keysOf({ shortcut }: ExtensionCommand): string {
  const parts = shortcut.split('+').map((part) => part.trim())
  const name = parts.pop() ?? ''
  const held = new Set(parts.map((part) => heldNames[part] ?? part))
  if (held.size === 0) return ''
  return [
    ...['Control', 'Meta', 'Alt', 'Shift'].filter((each) => held.has(each)),
    keyNames[name] ?? name,
  ].join('+')
}

const heldNames: Readonly<Record<string, string>> = {
  Ctrl: isMac ? 'Meta' : 'Control',
  MacCtrl: 'Control',
  Command: 'Meta',
}
const keyNames: Readonly<Record<string, string>> = {
  Comma: ',',
  Period: '.',
  Up: 'ArrowUp',
  Down: 'ArrowDown',
  Left: 'ArrowLeft',
  Right: 'ArrowRight',
  Space: ' ',
}

function pressedKeys({ key, code, altKey, ctrlKey, metaKey, shiftKey }: KeyPress): string {
  const held = [ctrlKey && 'Control', metaKey && 'Meta', altKey && 'Alt', shiftKey && 'Shift']
  // With Shift or Alt a key may write something else than what it is called.
  const name = /^(?:Key|Digit)(.)$/.exec(code)?.[1] ?? key
  return [...held, name].filter(Boolean).join('+')
}

interface BoundCommand {
  readonly extension: InstalledWebExtension
  readonly command: ExtensionCommand
}

/** Keys of the browser stay its own, and the first extension that wants one has it. */
function boundCommands(): ReadonlyMap<string, BoundCommand> {
  const own = windowCommands(isMac)
  const bound = new Map<string, BoundCommand>()
  for (const extension of store.get(installedExtensionsProvider) ?? []) {
    if (!extension.enabled) continue
    for (const command of extension.surface.commands) {
      const keys = keysOf(command)
      if (keys !== '' && !own.has(keys) && !bound.has(keys)) bound.set(keys, { extension, command })
    }
  }
  return bound
}

/** Answers whether an extension has that key. */
function press(keys: KeyPress): boolean {
  if (glassModalStack.top?.holdsKeys || glassModalStack.hasPage) return false
  const found = boundCommands().get(pressedKeys(keys))
  if (found) run(found).catch(showExtensionError)
  return found !== undefined
}

async function run({ extension, command }: BoundCommand): Promise<void> {
  const { id } = extension
  if (actionCommands.has(command.name)) {
    const action = store.get(extensionActionsProvider).find((each) => each.extension.id === id)
    const button = document.querySelector(`[data-testid="browser-extension-action-${id}"]`)
    if (action) await runAction(action, button ?? undefined)
    return
  }
  const tabId = store.get(activeTabIdProvider)
  if (tabId !== undefined) await letIntoTab(id, tabId)
  tellExtensions('commands.onCommand', (listener) =>
    listener.id === id
      ? [command.name, tabId === undefined ? undefined : tabFor(listener, tabId)]
      : undefined,
  )
}

addEventListener('keydown', (event) => {
  if (!event.defaultPrevented && !event.repeat && press(event)) event.preventDefault()
})
addTabPageService(() => ({
  onWebViewCreated(page) {
    page.onPageMessage('key', (value) => {
      const report = value as KeyReport
      if (!report.handled && !report.repeat) press(report)
    })
  },
}))

export const commands: WindowFamily = {
  getAll({ id }) {
    const bound = new Set([...boundCommands().values()].map(({ command }) => command))
    const extension = store.get(installedExtensionsProvider)?.find((each) => each.id === id)
    return extension?.surface.commands.map((command) => ({
      ...command,
      shortcut: bound.has(command) ? command.shortcut : '',
    }))
  },
}
