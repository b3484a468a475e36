import type { ExtensionCaller } from '../../../../protocol/extension_runtime.ts'
import { activeTabIdProvider } from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { runAction } from '../../actions/run_action.ts'
import { installedExtensionsProvider } from '../../installed/installed_extensions.ts'
import type { WindowFamily } from '../family.ts'
import { tabNumbers } from '../tabs/numbers.ts'
import { tabFor } from '../tabs/tab_record.ts'
import { type ActionChanges, actionForProvider, changeAction, type ExtensionAction } from './action_state.ts'

interface Details {
  readonly tabId?: number | null
}

/** Far more than anybody can read on a button. A text without end would hold up the window. */
const longestBadge = 100
const longestTitle = 300

/** None when all tabs are meant. */
function tabOf(caller: ExtensionCaller, number: number | null | undefined): string | undefined {
  if (number == null) return undefined
  const id = tabNumbers.idOf(number)
  if (id === undefined || !tabFor(caller, id)) throw new Error(`No tab with id: ${number}.`)
  return id
}

const setter =
  <D extends Details>(changesFor: (details: D) => ActionChanges) =>
  (caller: ExtensionCaller, details: D) =>
    changeAction(caller.id, tabOf(caller, details.tabId), changesFor(details))

const reader =
  (read: (action: ExtensionAction) => unknown) =>
  (caller: ExtensionCaller, details: Details | null = {}) =>
    read(actionOf(caller, tabOf(caller, details?.tabId)))

function actionOf({ id }: ExtensionCaller, tabId: string | undefined): ExtensionAction {
  const extension = store.get(installedExtensionsProvider)?.find((each) => each.id === id)
  const action = extension && store.get(actionForProvider)(extension, tabId)
  if (!action) throw new Error('This extension has no action.')
  return action
}

type Colour = string | readonly number[]

/** CSS names, or four numbers up to 255. */
function cssColour(colour: Colour): string {
  if (typeof colour === 'string') return colour
  const [red = 0, green = 0, blue = 0, alpha = 255] = colour
  return `rgb(${red} ${green} ${blue} / ${alpha / 255})`
}

function numbersOf(colour: string | undefined): readonly number[] {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context || colour === undefined) return [0, 0, 0, 0]
  context.fillStyle = colour
  context.fillRect(0, 0, 1, 1)
  return [...context.getImageData(0, 0, 1, 1).data]
}

export const action: WindowFamily = {
  enable: (caller, number?: number) => changeAction(caller.id, tabOf(caller, number), { isEnabled: true }),
  disable: (caller, number?: number) => changeAction(caller.id, tabOf(caller, number), { isEnabled: false }),
  isEnabled: (caller, number?: number) => actionOf(caller, tabOf(caller, number)).isEnabled,
  setTitle: setter(({ title }: Details & { title: string }) => ({
    title: String(title).slice(0, longestTitle),
  })),
  getTitle: reader(({ title }) => title),
  setPopup: setter(({ popup }: Details & { popup: string }) => ({ popup })),
  getPopup: reader(({ popup, extension }) =>
    popup === '' ? '' : new URL(popup, `chrome-extension://${extension.id}/`).href,
  ),
  setIcon: setter(({ icon }: Details & { icon?: string }) =>
    icon === undefined ? {} : { icon: Uint8Array.fromBase64(icon) },
  ),
  setBadgeText: setter(({ text }: Details & { text?: string | null }) => ({
    badgeText: text == null ? undefined : String(text).slice(0, longestBadge),
  })),
  getBadgeText: reader(({ badge }) => badge.text),
  setBadgeBackgroundColor: setter(({ color }: Details & { color: Colour }) => ({
    badgeBackground: cssColour(color),
  })),
  getBadgeBackgroundColor: reader(({ badge }) => numbersOf(badge.background)),
  openPopup(caller) {
    const found = actionOf(caller, store.get(activeTabIdProvider))
    if (found.popup === '') throw new Error('This extension has no popup.')
    void runAction(found)
  },
}
