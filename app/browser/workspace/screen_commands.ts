import { atom } from 'jotai'
import { presentActionError, showOperationFailedModal } from '../../design/overlays/action_errors.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { homeUrl } from '../tabs/internal_pages.ts'
import type { CommandResult } from './command_result.ts'
import { newTabFailureText } from './new_tab_failure.ts'
import { openTab } from './tab_commands.ts'
import { closeAllTabs, type NewWindow, openWindow } from './window_commands.ts'
import { activeWindowProvider } from './workspace_state.ts'

/**
 * For commands as the person gives them on a screen: what does not work is said in a dialog. Answers whether it was done.
 */
export async function sayFailure(
  command: Promise<CommandResult<unknown>>,
  message?: string,
): Promise<boolean> {
  const result = await command
  if (result.outcome === 'failure') {
    const { error } = result
    const { operationFailedTitle } = currentTranslations().browser.workspace
    if (message === undefined) void presentActionError(error, operationFailedTitle)
    else void showOperationFailedModal({ message, error })
  }
  return result.outcome === 'success'
}

async function valueUnlessFailed<T>(
  command: Promise<CommandResult<T>>,
  message: string,
): Promise<T | undefined> {
  await sayFailure(command, message)
  const result = await command
  return result.outcome === 'success' ? result.value : undefined
}

const startPageArrival = atom<Promise<string | undefined> | undefined>(undefined)
/** While a start page is on its way to the front: ends with its tab, or with none when it fails. */
export const startPageArrivalProvider = atom((get) => get(startPageArrival))

export async function openNewTabInWindow(windowId: string, url = homeUrl): Promise<void> {
  const arrival = valueUnlessFailed(openTab({ windowId, url, focus: true }), newTabFailureText())
  if (url === homeUrl) store.set(startPageArrival, arrival)
  await arrival
  if (store.get(startPageArrival) === arrival) store.set(startPageArrival, undefined)
}

/** In front, in the window that is in front. What is no address does nothing. */
export async function openNewTabFromScreen(url: string): Promise<void> {
  const window = store.get(activeWindowProvider)
  if (window && URL.canParse(url)) await openNewTabInWindow(window.id, url)
}

/** Answers the new window's id, or none when there is none. */
export async function createTabGroup(
  name: string,
  options: Pick<NewWindow, 'focus'>,
): Promise<string | undefined> {
  if (name.trim() === '') return undefined
  const message = currentTranslations().browser.tabOverview.createWindowFailed
  return valueUnlessFailed(openWindow({ name: name.trim(), ...options }), message)
}

export async function closeAllTabsOfWindow(windowId: string): Promise<void> {
  await sayFailure(closeAllTabs(windowId))
}
