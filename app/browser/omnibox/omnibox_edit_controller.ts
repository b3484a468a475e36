import { atom } from 'jotai'
import { abandonFocus } from '../../design/overlays/layer_focus.ts'
import { glassModalStack, glassModalStackProvider } from '../../design/overlays/overlay_stack.ts'
import { store } from '../../platform/store.ts'
import { keepForPage } from '../../webview/keys_for_page.ts'
import { expectKeyboardIn, forgetPressedField, isExpectedBack } from '../../webview/pressed_fields.ts'
import { findTab } from '../tabs/open_tabs.ts'
import {
  type AddressBarEditState,
  addressBarEditSession,
  browserOmniboxProvider,
  hasNoActiveQuery,
} from './address_bar_edit_session.ts'
import { joinBrokenLink, type TextMeaning } from './address_input.ts'
import { goToOpenedTab } from './opened_tab.ts'
import { type OpeningPlace, placeOfPress } from './opening_place.ts'
import { completion, findTopHit, type SuggestionRow } from './suggestion_rows.ts'
import { type TypedState, TypingSteps } from './typing_steps.ts'

type SubmitText = (text: string, meaning?: TextMeaning) => void

interface EditorOptions {
  readonly submit: (text: string, meaning: TextMeaning | undefined, place: OpeningPlace) => void
  /** For a text whose tab may be left before it is submitted: `arrival` ends with the tab's id, if that is on its way. */
  readonly submitLater?: (arrival: Promise<string | undefined> | undefined) => SubmitText
  /** Of a tab that has just come. */
  readonly isInFront?: (tabId: string) => boolean
  readonly rows: (state: AddressBarEditState, text: string) => RowsOfKeys
  /** Nothing has come of it, and the field no longer needs the keyboard. */
  readonly onLeft?: () => void
  /** What the clipboard gets for a text of the field. */
  readonly copied?: (text: string) => string
  /** In place of bringing the old address back. */
  readonly onEscape?: () => void
}

/** The lines below the field, through which the arrow keys go. */
interface RowsOfKeys {
  readonly rows: readonly SuggestionRow[]
  /** The one that looks chosen already, since Enter in the field leads there. */
  readonly meantId?: string
}

interface Selection {
  readonly start: number
  readonly end: number
}

/**
 * The text of an address field and what typing does to it. It outlives the field: whichever field is on the screen
 * takes it over, with everything that was typed.
 */
export class OmniboxEditController {
  readonly #isEditing = atom(false)
  readonly #text = atom('')
  readonly #chosenRowId = atom<string | undefined>(undefined)
  readonly isEditingProvider = atom((get) => get(this.#isEditing))
  /** All that stands in the field. */
  readonly textProvider = atom((get) => get(this.#text))
  /** The line that the arrow keys have reached. */
  readonly chosenRowIdProvider = atom((get) => get(this.#chosenRowId))
  readonly #options: EditorOptions
  /** Shown while nobody edits, and again when editing ends without a result. */
  #committedText = ''
  #field: HTMLInputElement | undefined
  #selection: Selection = { start: 0, end: 0 }
  /** What the person has typed of a text that the field has completed. */
  #typed: string | undefined
  /** Only whoever goes on at the end wants the rest of an address. */
  #isCompleting = false
  #isComposing = false
  /** Where the last letters led: the next one mostly goes on the same way. */
  #latestTarget: string | undefined
  #steps = new TypingSteps()
  /** The list into which an arrow key leads, as long as it isn't there. */
  #listing: Promise<unknown> | undefined
  /** Resolves when the new tab is there: somebody may type before. */
  #arrival: Promise<string | undefined> | undefined
  /** Enter was pressed, and something is still awaited. */
  #submission: { readonly finish: SubmitText | undefined } | undefined

  constructor(options: EditorOptions) {
    this.#options = options
    store.sub(browserOmniboxProvider, () => this.#completeFound())
  }

  get isEditing(): boolean {
    return store.get(this.#isEditing)
  }

  get text(): string {
    return store.get(this.#text)
  }

  /** For the field's `ref`. */
  readonly attach = (field: HTMLInputElement): (() => void) => {
    const detaching = new AbortController()
    const on = <K extends keyof HTMLElementEventMap>(
      name: K,
      handle: (event: HTMLElementEventMap[K]) => void,
    ) => field.addEventListener(name, handle, { signal: detaching.signal })
    this.#field = field
    field.value = this.text
    if (this.isEditing) this.#goOnIn(field)
    let isFirstPress = false
    on('mousedown', () => {
      isFirstPress = this.#beginAfterEnter() || !this.isEditing
      // The engine still has what was selected last time, and a click into a selection takes it away at the very end.
      if (isFirstPress) getSelection()?.removeAllRanges()
    })
    const endPress = () => {
      // Whoever has drawn the mouse over a part of it wants only that.
      if (isFirstPress && field.selectionStart === field.selectionEnd) this.#selectAll()
      isFirstPress = false
    }
    on('click', endPress)
    on('contextmenu', endPress)
    on('focus', () => this.#beginEditing())
    on('blur', () => void this.#leaveUnlessBack(field))
    on('input', (event) => this.#onInput(event as InputEvent))
    on('paste', (event) => {
      event.preventDefault()
      this.paste(event.clipboardData?.getData('text/plain') ?? '')
    })
    on('copy', (event) => this.#copy(event))
    on('cut', (event) => {
      if (this.#copy(event)) document.execCommand('delete')
    })
    on('keydown', (event) => this.#onKey(event))
    on('compositionstart', () => {
      this.#isComposing = true
    })
    on('compositionend', () => {
      this.#isComposing = false
      this.#isCompleting = isCaretAtEnd(field)
      this.#completeFound()
    })
    document.addEventListener('selectionchange', () => this.#onSelection(field), { signal: detaching.signal })
    // A middle click on a suggestion or on a tab leaves the keyboard here. On Linux, the engine would paste what was selected.
    document.addEventListener(
      'mouseup',
      (event) => {
        if (event.button === 1 && event.target !== field) event.preventDefault()
      },
      { signal: detaching.signal },
    )
    return () => {
      this.#selection = selectionOf(field)
      detaching.abort()
      if (this.#field === field) this.#field = undefined
      // Another field takes over in the same frame, or there is none any more.
      void framesDrawn(1).then(() => {
        if (!this.#field) this.leaveEditMode()
      })
    }
  }

  /** The address of the page. Whoever is typing is not disturbed by it. */
  setCommittedText(text: string): void {
    this.#committedText = text.trim()
    if (!this.isEditing) this.#write(this.#committedText)
  }

  /** Takes the keyboard, with the whole text selected. */
  placeCaretAtEnd(): void {
    const wasEditing = this.isEditing
    if (this.#field) expectKeyboardIn(this.#field)
    this.#field?.focus()
    if (!wasEditing) this.#selectAll()
  }

  /** Whoever presses the field's key in the middle of typing wants to begin anew. */
  beginAnew(): void {
    this.#beginAfterEnter()
    const hasKeyboard = this.isEditing && document.activeElement === this.#field
    this.placeCaretAtEnd()
    if (hasKeyboard) this.#field?.select()
  }

  /** Takes the keyboard for a tab that is only on its way; `arrival` ends with its id, or with nothing when it fails. */
  async typeAhead(arrival: Promise<string | undefined>): Promise<void> {
    this.#finishSubmission()
    this.leaveEditMode()
    this.#arrival = arrival
    this.#write('')
    // Among the cards of all tabs there is no bar until the new one is on its way.
    const wasDeaf = this.#field !== undefined && !canTakeKeyboard(this.#field)
    this.placeCaretAtEnd()
    this.#beginEditing()
    const tabId = await arrival
    if (this.#arrival !== arrival) return
    this.#arrival = undefined
    // It may have been closed again before it was quite there.
    if (tabId === undefined || this.#options.isInFront?.(tabId) === false) return this.changeTab()
    if (!wasDeaf) return
    while (this.isEditing && this.#field && !canTakeKeyboard(this.#field)) await framesDrawn(1)
    if (this.isEditing && this.#field) this.#goOnIn(this.#field)
  }

  /** Another tab has come to the front. */
  changeTab(): void {
    if (this.#arrival) return
    this.#finishSubmission()
    if (this.#field) abandonFocus(this.#field)
    this.endEditing()
  }

  /** Puts a suggestion's text into the field, to be typed on. */
  fill(text: string): void {
    this.#steps.note(this.#typedState)
    this.#put({ text, start: text.length, end: text.length })
  }

  /** In place of what is selected. By itself, the engine would put blanks between the lines of a broken link. */
  paste(text: string): void {
    if (text !== '') document.execCommand('insertText', false, joinBrokenLink(text))
  }

  clear(): void {
    this.fill('')
  }

  /** Leads to the tab that the line speaks of, or ends with its text in place of what was typed. */
  chooseRow({ submitText, meaning, tabId }: SuggestionRow, place: OpeningPlace = 'here'): void {
    if (place === 'here' && tabId !== undefined && findTab(tabId)) {
      this.leave()
      void goToOpenedTab(tabId)
    } else this.choose(submitText, meaning, place)
  }

  /** Ends with this text in place of what was typed, unless it opens behind: then there may be more to choose. */
  choose(text: string, meaning?: TextMeaning, place: OpeningPlace = 'here'): void {
    this.#submission = undefined
    if (place === 'here') this.dismissEditing()
    // The tab in front keeps its address.
    else if (place === 'newTab') this.giveWay()
    this.#options.submit(text, meaning, place)
  }

  /** As with Escape. */
  leave(): void {
    if (this.#options.onEscape) this.#options.onEscape()
    else this.endEditing()
  }

  /** The old address comes back. */
  endEditing(): void {
    if (this.giveWay()) this.#options.onLeft?.()
  }

  /**
   * The same for what takes the keyboard at once: a page that got it in between would have it in the end. Answers whether
   * somebody was editing.
   */
  giveWay(): boolean {
    // As long as a page has the keyboard, the field may have been focused and not know it yet.
    if (!this.isEditing && document.activeElement !== this.#field) return false
    this.leaveEditMode()
    this.#giveUpFocus()
    return true
  }

  /** What was typed stays: it is on its way, and the keyboard goes with it. */
  dismissEditing(): void {
    if (!this.isEditing) return
    this.leaveEditMode({ restoreText: false })
    this.#giveUpFocus()
  }

  leaveEditMode({ restoreText = true } = {}): void {
    if (!this.isEditing) return
    this.#submission = undefined
    store.set(this.#isEditing, false)
    store.set(this.#chosenRowId, undefined)
    addressBarEditSession.reset()
    if (restoreText) this.#write(this.#committedText)
  }

  #beginEditing(): void {
    if (this.isEditing) return
    this.#latestTarget = undefined
    this.#steps = new TypingSteps()
    addressBarEditSession.beginQuery(this.text)
    store.set(this.#isEditing, true)
  }

  /** The engine may take the keyboard away for a moment, and a menu until it closes: then the field gets it back. */
  async #leaveUnlessBack(field: HTMLInputElement): Promise<void> {
    do await framesDrawn(2)
    while (isExpectedBack(field) && document.activeElement !== field)
    if (glassModalStack.top) {
      await untilOverlaysClose()
      await framesDrawn(2)
    }
    // When only the window has lost it, whoever looks something up elsewhere types on afterwards.
    if (this.#field === field && document.activeElement !== field) this.leaveEditMode()
  }

  #giveUpFocus(): void {
    forgetPressedField()
    this.#field?.blur()
  }

  /** The layout has changed under somebody who types. */
  #goOnIn(field: HTMLInputElement): void {
    field.focus()
    field.setSelectionRange(this.#selection.start, this.#selection.end)
  }

  #selectAll(): void {
    this.#field?.setSelectionRange(0, this.text.length, 'backward')
    // Of a long address the beginning says more than the end.
    this.#field?.scrollTo({ left: 0 })
    this.#noteSelection()
  }

  #onInput({ inputType, data }: InputEvent): void {
    const field = this.#field
    if (!field) return
    const isPasted = inputType === 'insertText' && (data ?? '').length > 1
    this.#steps.note(this.#typedState, isPasted ? undefined : inputType)
    this.#isCompleting = (inputType ?? '').startsWith('insert') && isCaretAtEnd(field)
    this.#noteSelection()
    this.#follow(field.value)
    this.#complete(this.#latestTarget)
  }

  /** Whoever moves into a completed text has accepted it. */
  #onSelection(field: HTMLInputElement): void {
    const { start, end } = selectionOf(field)
    if (!this.isEditing || (start === this.#selection.start && end === this.#selection.end)) return
    this.#noteSelection()
    this.#steps.endStep()
    this.#isCompleting = false
    if (this.#typed !== undefined) this.#follow(field.value)
  }

  #copy(event: ClipboardEvent): boolean {
    const { start, end } = this.#field ? selectionOf(this.#field) : this.#selection
    const selected = this.text.slice(start, end)
    if (selected === '') return false
    event.preventDefault()
    event.clipboardData?.setData('text/plain', this.#options.copied?.(selected) ?? selected)
    return true
  }

  #follow(text: string): void {
    this.#typed = undefined
    store.set(this.#text, text)
    store.set(this.#chosenRowId, undefined)
    if (this.isEditing) addressBarEditSession.updateQuery(text)
  }

  #completeFound(): void {
    const { state } = addressBarEditSession
    if (!this.isEditing || hasNoActiveQuery(state)) return
    this.#complete(findTopHit(state.suggestions, state.query)?.target)
  }

  /** The rest of the address stands behind what was typed, selected: the next letter takes its place. */
  #complete(target: string | undefined): void {
    const typed = this.#typed ?? this.text
    const text = target && completion(typed, target)
    if (!this.#field || !this.#isCompleting || this.#isComposing || !text || text === this.text) return
    this.#latestTarget = target
    // An address typed to its end needs nothing more, and what the letters before it had called for goes.
    this.#typed = text === typed ? undefined : typed
    store.set(this.#text, text)
    this.#field.value = text
    this.#field.setSelectionRange(typed.length, text.length)
    this.#noteSelection()
  }

  #onKey(event: KeyboardEvent): void {
    // While an input method composes, its keys are its own.
    if (event.isComposing || event.keyCode === 229) return
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event
    // What was entered is on its way, and a letter after it is for its page.
    if (this.#submission && key.length === 1 && keepForPage(event)) return
    // Leaving the field would throw away what was typed.
    const isTab = key === 'Tab' && !ctrlKey && !altKey && !metaKey
    const goesThroughRows = isTab && !hasNoActiveQuery(addressBarEditSession.state)
    if (key === 'Enter')
      void this.#submit(placeOfPress({ altKey, metaKey, shiftKey, ctrlKey: false }), ctrlKey)
    else if (key === 'Escape') this.leave()
    else if (isUndo(event)) this.#put(this.#steps.undo(this.#typedState))
    else if (isRedo(event)) this.#put(this.#steps.redo(this.#typedState))
    else if (key === 'ArrowDown' || (goesThroughRows && !shiftKey)) void this.#stepTo(1)
    else if (key === 'ArrowUp' || goesThroughRows) void this.#stepTo(-1)
    else return
    event.preventDefault()
  }

  /** The field itself is where the line stands that says the same, or else past the last one. */
  async #stepTo(direction: 1 | -1): Promise<void> {
    const { loading, query } = addressBarEditSession.state
    if (loading) {
      this.#listing = addressBarEditSession.found()
      await this.#listing
      if (!this.isEditing || query !== addressBarEditSession.state.query) return
    }
    const { rows, meantId } = this.#list
    const ids = rows.map(({ id }) => (id === meantId ? undefined : id))
    const places = ids.includes(undefined) ? ids : [undefined, ...ids]
    const index = places.indexOf(store.get(this.#chosenRowId)) + direction
    const chosenId = places.at(index % places.length)
    store.set(this.#chosenRowId, chosenId)
    if (chosenId !== undefined) addressBarEditSession.settle()
  }

  get #list(): RowsOfKeys {
    const { state } = addressBarEditSession
    return hasNoActiveQuery(state) ? { rows: [] } : this.#options.rows(state, this.text)
  }

  async #submit(place: OpeningPlace, isNameOfSite: boolean): Promise<void> {
    const finishBehind: SubmitText = (text, meaning) => this.#options.submit(text, meaning, 'behind')
    const submission = {
      finish: place === 'here' ? this.#options.submitLater?.(this.#arrival) : finishBehind,
    }
    this.#submission = submission
    // The arrow keys before it come first.
    await this.#listing
    await this.#arrival
    if (this.#submission !== submission) return
    const chosen = this.#chosenRow
    if (chosen) return this.chooseRow(chosen, place)
    if (this.text.trim() === '') return this.endEditing()
    const site = isNameOfSite ? siteNamed(this.#typedState.text) : undefined
    if (site !== undefined) return this.choose(site, 'address', place)
    if (this.#isCompleting) await addressBarEditSession.completed()
    // Outside of the key's event, what changes on the screen is drawn after the request has gone out.
    await new Promise((resolve) => setTimeout(resolve))
    if (this.#submission === submission) this.choose(this.text, undefined, place)
  }

  /** Whoever goes on in another tab has not taken back what they entered here. */
  #finishSubmission(): void {
    const { finish } = this.#submission ?? {}
    this.#submission = undefined
    const { submitText, meaning } = this.#chosenRow ?? { submitText: this.text }
    if (submitText.trim() !== '') finish?.(submitText, meaning)
  }

  /**
   * Whoever comes back to the field before what they entered has left it begins anew, and keeps the keyboard. Answers whether
   * it was so.
   */
  #beginAfterEnter(): boolean {
    if (!this.#submission?.finish) return false
    this.#finishSubmission()
    this.leaveEditMode({ restoreText: false })
    this.#write(this.text)
    this.#beginEditing()
    return true
  }

  get #chosenRow(): SuggestionRow | undefined {
    return this.#list.rows.find(({ id }) => id === store.get(this.#chosenRowId))
  }

  /** Without what the field has added by itself. */
  get #typedState(): TypedState {
    const typed = this.#typed
    if (typed === undefined) return { text: this.text, ...this.#selection }
    return { text: typed, start: typed.length, end: typed.length }
  }

  #put(state: TypedState | undefined): void {
    if (!state) return
    this.#write(state.text)
    this.#field?.focus()
    this.#field?.setSelectionRange(state.start, state.end)
    this.#noteSelection()
    this.#follow(state.text)
  }

  #write(text: string): void {
    this.#typed = undefined
    this.#isCompleting = false
    store.set(this.#text, text)
    if (this.#field && this.#field.value !== text) this.#field.value = text
  }

  #noteSelection(): void {
    if (this.#field) this.#selection = selectionOf(this.#field)
  }
}

/** With Control, browsers take a single word for the name of a site. */
function siteNamed(text: string): string | undefined {
  const name = text.trim()
  return /^[a-z\d-]+$/i.test(name) ? `www.${name}.com` : undefined
}

function canTakeKeyboard(field: HTMLElement): boolean {
  return !field.closest('[inert]') && field.checkVisibility({ visibilityProperty: true })
}

async function framesDrawn(count: number): Promise<void> {
  for (let frame = 0; frame < count; frame++) await new Promise((resolve) => requestAnimationFrame(resolve))
}

function untilOverlaysClose(): Promise<void> {
  return new Promise((resolve) => {
    const stop = store.sub(glassModalStackProvider, () => {
      if (glassModalStack.top) return
      stop()
      resolve()
    })
  })
}

function selectionOf({ selectionStart, selectionEnd }: HTMLInputElement): Selection {
  return { start: selectionStart ?? 0, end: selectionEnd ?? 0 }
}

function isUndo({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  return key === 'z' && (ctrlKey || metaKey) && !altKey && !shiftKey
}

function isRedo({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  return (ctrlKey || metaKey) && !altKey && (shiftKey ? key.toLowerCase() === 'z' : key === 'y')
}

function isCaretAtEnd({ value, selectionStart }: HTMLInputElement): boolean {
  return selectionStart === value.length
}
