import { flushSync } from 'react-dom'
import { windowKeys } from '../../../../protocol/host_channels.ts'
import type { KeyReport, PointerReport } from '../../../../protocol/page_reports.ts'
import {
  isRepeated,
  leadsToField,
  leadsToTab,
  type WindowCommand,
  windowCommandOf,
  windowCommands,
} from '../../../../protocol/window_keys.ts'
import { dispatchBack } from '../../../design/overlays/back_dispatcher.ts'
import { closeWithoutGivingBack } from '../../../design/overlays/layer_focus.ts'
import { dismissGlassModal, glassModalStack } from '../../../design/overlays/overlay_stack.ts'
import { whenIdleAfterFirstPage } from '../../../platform/first_page.ts'
import { callHost, serveHost } from '../../../platform/host_channels.ts'
import { logError } from '../../../telemetry/app_logger.ts'
import { endKeysForPage } from '../../../webview/keys_for_page.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { expectField } from '../../../webview/typed_ahead.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { tabInFront } from './tab_in_front.ts'

type Run = () => unknown

const takers = new Map<WindowCommand, Run[]>()

/**
 * What a key of the browser does, wherever the keyboard is: in our window, in a page or in one that hangs. The keys
 * themselves stand in `protocol/window_keys.ts`. Of several the latest one counts, until it calls the answer.
 */
export function onWindowCommand(command: WindowCommand, run: Run): () => void {
  const runs = takers.getOrInsertComputed(command, () => [])
  runs.push(run)
  return () => void runs.splice(runs.lastIndexOf(run), 1)
}

/** They mean the page in front, as it is seen. */
const ofPageInFront: ReadonlySet<WindowCommand> = new Set([
  'reload',
  'reloadFromOrigin',
  'zoomIn',
  'zoomOut',
  'resetZoom',
  'print',
  'openDeveloperTools',
  'addBookmark',
  'bookmarkAllTabs',
  'openMenu',
  'closeWindow',
])

/** Besides those that lead to another tab: whoever presses them wants to see the workspace. */
const leadingToWorkspace: ReadonlySet<WindowCommand> = new Set([
  'editAddress',
  'goHome',
  'newTab',
  'newWindow',
  'newPrivateTab',
])

/** They do it by themselves. */
const endingMenus: ReadonlySet<WindowCommand> = new Set([
  'closeTab',
  'openMenu',
  'openSpotlight',
  'findInPage',
  'findNext',
  'findPrevious',
])

/**
 * As if its key had been pressed. Whatever lies over the workspace is what the key that closes a tab means, and makes way
 * for a key that leads to the tabs; other keys change nothing that a page over the workspace hides. Under a question none
 * does anything until it is answered.
 */
export function runWindowCommand(command: WindowCommand): void {
  const run = takers.get(command)?.at(-1)
  if (!run || run === ignore) return
  endHint()
  const isLeading = leadsToTab(command) || leadingToWorkspace.has(command)
  if (!isLeading && !endingMenus.has(command)) endMenu()
  const { top, hasPage } = glassModalStack
  if (top?.holdsKeys || (hasPage && ofPageInFront.has(command))) return
  if (top && command === 'closeTab') return void dispatchBack('step')
  if (top && isLeading && !closeWithoutGivingBack(() => glassModalStack.makeWay())) return
  if (isLeading || command === 'closeTab') endKeysForPage()
  if (leadsToField(command)) expectField()
  Promise.try(run).catch((error) => logError('window_key_failed', error, 'WindowKeys'))
}

function ignore(): void {}

/** What it lies over takes the keyboard again only once it has gone. */
function endHint(): void {
  const { top } = glassModalStack
  if (top?.isHint) flushSync(() => dismissGlassModal(top.id))
}

function endMenu(): void {
  const { top } = glassModalStack
  if (top?.isMenu) flushSync(() => dismissGlassModal(top.id))
}

const isMac = navigator.platform.startsWith('Mac')

function isLetter({ key, ctrlKey, altKey, metaKey }: KeyPress): boolean {
  return key.length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey
}

type Step = 'back' | 'forward'

/** On a Mac the arrows move through text. */
const stepKeys: Readonly<Record<string, Step>> = isMac
  ? { 'Meta+[': 'back', 'Meta+]': 'forward' }
  : { 'Alt+ArrowLeft': 'back', 'Alt+ArrowRight': 'forward' }
/** By the `buttons` of a pointer. */
const stepButtons: Readonly<Record<number, Step>> = { 8: 'back', 16: 'forward' }

type KeyPress = Pick<KeyReport, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>

function stepOf({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyPress): Step | undefined {
  if (ctrlKey || shiftKey) return undefined
  return stepKeys[`${altKey ? 'Alt+' : ''}${metaKey ? 'Meta+' : ''}${key}`]
}

/** What ends when a key or a button of the mouse leads the tab forward. */
let endBeforeForward: Run | undefined

export function onForward(end: Run): void {
  endBeforeForward = end
}

function go(step: Step): void {
  if (step === 'back') return void dispatchBack('step')
  const { navigation } = tabInFront() ?? {}
  if (!navigation || glassModalStack.top?.holdsKeys) return
  if (navigation.canGo(1)) endBeforeForward?.()
  navigation.go(1)
}

// A letter goes where the person was about to type. First of all: else it is kept for a field that never gets the keyboard.
addEventListener('keydown', (event) => isLetter(event) && endHint(), { capture: true })
// Components hear their keys first: what they take never arrives here.
addEventListener('keydown', (event) => {
  if (event.defaultPrevented) return
  const [command, step] = [windowCommandOf(event, isMac), stepOf(event)]
  if (!command && !step) return
  event.preventDefault()
  if (command && (!event.repeat || isRepeated(command))) runWindowCommand(command)
  if (step && !event.repeat) go(step)
})
addEventListener('mouseup', ({ button }) => {
  if (button === 4) go('forward')
})

/** Of what happens in a page, the window itself sees nothing. */
export function followKeysOfPage(view: VexlanWebViewController): void {
  let pressed: Step | undefined
  view.onPageMessage('pointer', (report) => {
    const { phase, buttons } = report as PointerReport
    if (phase === 'up' && pressed) go(pressed)
    pressed = phase === 'down' ? stepButtons[buttons] : undefined
  })
  view.onPageMessage('windowKey', (command) => runWindowCommand(command as WindowCommand))
  view.onPageMessage('key', (report) => {
    const press = report as KeyReport
    if (press.handled || press.repeat) return
    const step = stepOf(press)
    if (step) go(step)
    else if (press.key === 'BrowserBack') dispatchBack()
  })
}

addTabPageService(() => ({ onWebViewCreated: followKeysOfPage }))

type OwnKeys = Partial<Record<WindowCommand, Run>>

/** For a screen over the workspace: until the answer is called, the keys do what it says, and all others nothing. */
export function takeWindowKeys(own: OwnKeys): () => void {
  return takeKeys(new Set(windowCommands(isMac).values()), own)
}

/** For the cards of all tabs: the same, but only for the keys that mean the one in front. */
export function takeKeysOfPage(own: OwnKeys): () => void {
  const ofPage = new Set<WindowCommand>([
    ...ofPageInFront,
    'findInPage',
    'findNext',
    'findPrevious',
    'editAddress',
    'openSpotlight',
    'goHome',
    'savePage',
  ])
  for (const ofWindow of ['bookmarkAllTabs', 'closeWindow'] as const) ofPage.delete(ofWindow)
  return takeKeys(ofPage, own)
}

function takeKeys(commands: ReadonlySet<WindowCommand>, own: OwnKeys): () => void {
  const releases = [...commands].map((command) => onWindowCommand(command, own[command] ?? ignore))
  return () => {
    for (const release of releases) release()
  }
}

serveHost(windowKeys.onCommand, (command) => runWindowCommand(command as WindowCommand))
whenIdleAfterFirstPage(() => {
  callHost(windowKeys.reserve).catch((error) => logError('window_keys_not_reserved', error, 'WindowKeys'))
})
