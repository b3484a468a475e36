import { atom } from 'jotai'
import type { PointerReport } from '../../../protocol/page_reports.ts'
import { presentActionError } from '../../design/overlays/action_errors.ts'
import { onSoftKeyboardClosed } from '../../design/overlays/soft_keyboard.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { keepKeysUntil } from '../../webview/page_keyboard.ts'
import { forgetPressedField, isLatestPress } from '../../webview/pressed_fields.ts'
import { takeEarlyKeys } from '../../webview/typed_ahead.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { onSystemBack } from '../pages/fullscreen/system_back.ts'
import { presentationProvider } from '../reader/presentation/presentation.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { addressText, isHomeContent } from '../tabs/tab_state.ts'
import {
  activeTabIdProvider,
  activeTabProvider,
  activeWindowProvider,
  isAddressAwaitedProvider,
  leadToTab,
  openTab,
} from '../workspace/workspace.ts'
import type { TextMeaning } from './address_input.ts'
import { OmniboxEditController } from './omnibox_edit_controller.ts'
import { leadsToProgram, submitAddress } from './open_address.ts'
import type { OpeningPlace } from './opening_place.ts'
import { readableAddress } from './readable_address.ts'
import { panelRows } from './suggestion_rows.ts'

/** The address of the tab in front; empty on the start page. */
export const shownAddressProvider = atom((get) => {
  const state = get(activeTabProvider)
  return state ? addressText(state) : ''
})

/** What is taken out of the field: the address itself, where only its readable form stands there. */
export function copiedText(text: string): string {
  const address = store.get(shownAddressProvider)
  if (text.trim() !== readableAddress(address)) return text
  // Until its page has come, it may stand there as it was typed.
  return URL.parse(address)?.href ?? address
}

/** One for the whole window: half an address survives a change of the layout. */
export const addressEditor = new OmniboxEditController({
  submit: (text, meaning, place) => void submitAt(place, text, meaning),
  submitLater(arrival) {
    const tabId = arrival ?? Promise.resolve(store.get(activeTabIdProvider))
    return async (text, meaning) => {
      const tab = findTab((await tabId) ?? '')
      if (tab) await submit(text, meaning, tab)
    }
  },
  isInFront: (tabId) => store.get(activeTabIdProvider) === tabId,
  rows(state, text) {
    const { addresses, others, meantId } = panelRows(state, text)
    return { rows: [...addresses, ...others], meantId }
  },
  onLeft: () => store.get(presentationProvider).focus?.(),
  copied: copiedText,
})

const showAddress = () => addressEditor.setCommittedText(readableAddress(store.get(shownAddressProvider)))
store.sub(shownAddressProvider, showAddress)
store.sub(activeTabIdProvider, () => {
  showAddress()
  addressEditor.changeTab()
})
onSoftKeyboardClosed(() => addressEditor.endEditing())
// A press in a page may take the keyboard from the window without telling its field. The news of it may come late, when
// somebody types in the field again.
addTabPageService(() => ({
  onWebViewCreated: (view) =>
    view.onPageMessage('pointer', (report) => {
      const { phase, atMs } = report as PointerReport
      if (phase !== 'down' || !isLatestPress(atMs)) return
      forgetPressedField()
      addressEditor.endEditing()
    }),
}))
onSystemBack('addressEditing', () => {
  const wasEditing = addressEditor.isEditing
  addressEditor.endEditing()
  return wasEditing
})

/** The field is open in the first picture already when whoever starts the browser begins to type. */
export function openFieldAtStart(): void {
  const state = store.get(activeTabProvider)
  if (!state) return
  const isOpen =
    store.get(desktopLayoutProvider) && isHomeContent(state) && !store.get(isAddressAwaitedProvider)
  if (isOpen) void addressEditor.typeAhead(Promise.resolve(store.get(activeTabIdProvider)))
  takeEarlyKeys(isOpen)
}

/** What comes by itself waits: it would end a half-typed address, and take the letters that follow. */
export const isAddressTypedProvider = atom(
  (get) => get(addressEditor.isEditingProvider) && get(addressEditor.textProvider) !== '',
)

export function whenNoAddressIsTyped(): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (store.get(isAddressTypedProvider)) return
      end()
      resolve()
    }
    const end = store.sub(isAddressTypedProvider, look)
    look()
  })
}

/** In the tab in front, or in a new one while there is none. */
export function submitInFront(text: string, meaning?: TextMeaning): Promise<void> {
  return submit(text, meaning, findTab(store.get(activeTabIdProvider) ?? ''))
}

export function submitInNewTab(text: string, meaning?: TextMeaning): Promise<void> {
  return submitAt('newTab', text, meaning)
}

export function submitAt(place: OpeningPlace, text: string, meaning?: TextMeaning): Promise<void> {
  if (place === 'here' || leadsToProgram(text)) return submitInFront(text, meaning)
  return submit(text, meaning, undefined, place === 'behind')
}

/** Whoever stops a tab's first page has its address back, to mend it or to try again. */
export function stopInFront(): void {
  const address = store.get(shownAddressProvider)
  findTab(store.get(activeTabIdProvider) ?? '')?.navigation.stop()
  if (address === '' || store.get(shownAddressProvider) !== '') return
  addressEditor.setCommittedText(readableAddress(address))
  addressEditor.placeCaretAtEnd()
}

function submit(...submission: Parameters<typeof open>): Promise<void> {
  const opening = open(...submission)
  // At its end the page is told to take them, if there is one.
  void keepKeysUntil(opening.then(() => false))
  return opening
}

async function open(
  text: string,
  meaning: TextMeaning | undefined,
  shown: BrowserTabRuntime | undefined,
  staysBehind = false,
): Promise<void> {
  try {
    const tab = shown ?? (await openEmptyTab(staysBehind))
    if (!tab) return
    await submitAddress(tab, text, meaning)
    // What another program opens is no address of this tab.
    showAddress()
    if (!shown && !staysBehind) await leadToTab(tab.id)
    // Whoever opens a page goes on there with the keyboard.
    if (addressEditor.isEditing || tab.id !== store.get(activeTabIdProvider)) return
    if (tab.state.isLoading) tab.page?.focusNext()
    else tab.page?.focus()
  } catch (error) {
    void presentActionError(error, currentTranslations().browser.workspace.operationFailedTitle)
  }
}

/** Not in front yet: whoever comes to an empty tab begins to type, but this one gets its address. */
async function openEmptyTab(staysBehind: boolean) {
  const window = store.get(activeWindowProvider)
  const openerTabId = staysBehind ? window?.activeTabId : undefined
  const opened = window && (await openTab({ windowId: window.id, focus: false, openerTabId }))
  return opened?.outcome === 'success' ? findTab(opened.value) : undefined
}
