import { atom, type Getter } from 'jotai'
import { throwFailure } from '../../../core_bridge/runtime/repository_support.ts'
import { SerialTaskChain } from '../../../core_bridge/runtime/serial_task_chain.ts'
import { neighbouringSteps } from '../../../design/controls/value_steps.ts'
import { store } from '../../../platform/store.ts'
import {
  loadPreferenceValue,
  preferenceProvider,
  preferenceStore,
  savePreference,
} from '../../../settings/preferences/preference_store.ts'
import { preferenceTable } from '../../../settings/preferences/preference_table.ts'
import type { ReaderKeyEntry, ReaderPreferences } from '../../../settings/preferences/reader_preference.ts'
import { onPrivateSessionEnd } from '../../../webview/partitions.ts'
import { onHistoryForgotten } from '../../history/history_list.ts'
import type { ZoomedContent } from '../presentation/presentation.ts'
import { readerSteps } from './reader_look.ts'

/** An article is the same whichever passage of it a link has led to. Some sites name their pages there. */
export function articleAddress(url: string): string {
  const at = url.indexOf('#')
  return at < 0 || /^#!?\//.test(url.slice(at)) ? url : url.slice(0, at)
}

type Change = (preferences: ReaderPreferences) => ReaderPreferences

/** What the person remembers of one article. */
interface ArticleRecord {
  readonly position?: ReaderKeyEntry | undefined
  readonly bookmarks: readonly ReaderKeyEntry[]
}

/** Made and not stored yet. All readers of the window see them at once. */
const unsavedChanges = atom<readonly Change[]>([])
const saveFailure = atom<unknown>(undefined)
const privateRecords = atom<ReadonlyMap<string, ArticleRecord>>(new Map())
onPrivateSessionEnd(() => store.set(privateRecords, new Map()))

export const readerPreferencesProvider = atom((get) =>
  get(unsavedChanges).reduce((known, change) => change(known), get(preferenceProvider('reader'))),
)
/** Why the latest change is not stored. */
export const readerSaveFailureProvider = atom((get) => get(saveFailure))

let isLoaded = false

export async function loadReaderPreferences(): Promise<void> {
  throwFailure(await loadPreferenceValue('reader'))
  isLoaded = true
}

const saves = new SerialTaskChain()

/** Changes only what it says, so that readers of several articles don't undo each other's. */
export function changeReaderPreferences(change: Change): Promise<void> {
  store.set(unsavedChanges, (changes) => [...changes, change])
  return saveReaderPreferences()
}

const { default: ordinaryLook } = preferenceTable.reader

/** By the steps that the settings offer. */
export const textSize: ZoomedContent = {
  percent: () => Math.round((store.get(readerPreferencesProvider).fontSize * 100) / ordinaryLook.fontSize),
  async change(to) {
    const steps = neighbouringSteps(store.get(readerPreferencesProvider).fontSize, readerSteps.fontSize)
    const fontSize = { reset: ordinaryLook.fontSize, larger: steps.above, smaller: steps.below }[to]
    // The reader says itself what could not be saved.
    if (fontSize !== undefined) changeReaderPreferences((known) => ({ ...known, fontSize })).catch(() => {})
  },
}

/** Also what could not be saved before. Fails with the reason, which `readerSaveFailureProvider` has too. */
export function saveReaderPreferences(): Promise<void> {
  return saves.add(async () => {
    const changes = store.get(unsavedChanges)
    if (changes.length === 0) return
    // Whoever clears the history may not have opened the reader yet: what is stored would be lost.
    if (!isLoaded) await loadReaderPreferences()
    const value = changes.reduce((known, change) => change(known), preferenceStore.read('reader'))
    const result = await savePreference('reader', value)
    if (result.outcome === 'success') store.set(unsavedChanges, (all) => all.slice(changes.length))
    store.set(saveFailure, result.outcome === 'failure' ? () => result.error : undefined)
    throwFailure(result)
  })
}

export function articleRecordOf(get: Getter, address: string, isPrivate: boolean): ArticleRecord {
  const { positions, bookmarks } = get(readerPreferencesProvider)
  const url = articleAddress(address)
  // Earlier ones were kept under the whole address.
  const stored = {
    position: positions.get(url) ?? positions.get(address),
    bookmarks: bookmarks.get(url) ?? bookmarks.get(address) ?? [],
  }
  return (isPrivate && get(privateRecords).get(url)) || stored
}

/** Of private reading nothing is stored, and nothing outlasts the private tabs. */
export async function changeArticleRecord(
  address: string,
  isPrivate: boolean,
  changes: Partial<ArticleRecord>,
): Promise<void> {
  const url = articleAddress(address)
  if (isPrivate) {
    const changed = { ...articleRecordOf(store.get, url, true), ...changes }
    store.set(privateRecords, (records) => new Map(records).set(url, changed))
    return
  }
  await changeReaderPreferences((known) => ({
    ...known,
    ...(changes.position && { positions: withLatest(known.positions, url, changes.position) }),
    ...(changes.bookmarks && { bookmarks: withEntry(known.bookmarks, { url, address }, changes.bookmarks) }),
  }))
}

/** All are written whenever a page is turned. */
const mostPositions = 1000

function withLatest(
  positions: ReaderPreferences['positions'],
  url: string,
  position: ReaderKeyEntry,
): ReaderPreferences['positions'] {
  const others = [...positions].filter(([key]) => key !== url)
  return new Map([...others.slice(1 - mostPositions), [url, position]])
}

function withEntry(
  bookmarks: ReaderPreferences['bookmarks'],
  { url, address }: { readonly url: string; readonly address: string },
  entries: readonly ReaderKeyEntry[],
): ReaderPreferences['bookmarks'] {
  const changed = new Map(bookmarks)
  changed.delete(address)
  if (entries.length > 0) changed.set(url, entries)
  else changed.delete(url)
  return changed
}

// Where somebody has stopped reading says that they were there. Bookmarks were set on purpose and stay.
onHistoryForgotten((addresses) => {
  const forgotten = addresses === 'all' ? undefined : new Set([...addresses].map(articleAddress))
  const isKept = (url: string) => forgotten !== undefined && !forgotten.has(articleAddress(url))
  changeReaderPreferences((known) => ({
    ...known,
    positions: new Map([...known.positions].filter(([url]) => isKept(url))),
  })).catch(() => {})
})
