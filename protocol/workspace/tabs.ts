import {
  bool,
  bytes,
  int64,
  list,
  optional,
  printedRecord,
  type Type,
  text,
  type ValueOf,
} from '../wire/wire.ts'

export const BrowserTabNavigationEntry = printedRecord('BrowserTabNavigationEntry', {
  /** Its place in the tab's history, from 0 for the oldest. */
  index: int64,
  url: text,
  title: optional(text),
  visitedAtMs: int64,
})
export type BrowserTabNavigationEntry = ValueOf<typeof BrowserTabNavigationEntry>

/** What a change has made of a tab's history, for whoever knows the rest. */
export const TabHistoryPlace = printedRecord('TabHistoryPlace', {
  entryCount: int64,
  currentIndex: optional(int64),
})
export type TabHistoryPlace = ValueOf<typeof TabHistoryPlace>

export const PersistentThumbnailMeta = printedRecord('PersistentThumbnailMeta', {
  updatedAtMs: int64,
  persistAllowed: bool,
})
export type PersistentThumbnailMeta = ValueOf<typeof PersistentThumbnailMeta>

export const PersistentWebViewStateMeta = printedRecord('PersistentWebViewStateMeta', {
  platform: text,
  schemaVersion: int64,
  stateKind: text,
  stateEncoding: text,
  updatedAtMs: int64,
  /** The page that the state was taken from. */
  sourceUrl: optional(text),
  persistAllowed: bool,
  captureOsVersion: optional(text),
})
export type PersistentWebViewStateMeta = ValueOf<typeof PersistentWebViewStateMeta>

export const BrowserTab = printedRecord('BrowserTab', {
  id: text,
  createdAtMs: int64,
  lastActiveAtMs: int64,
  /** The `index` of the entry that the tab shows. */
  currentHistoryIndex: optional(int64),
  navigationEntries: list(BrowserTabNavigationEntry),
  persistentThumbnailMeta: optional(PersistentThumbnailMeta),
  persistentWebViewStateMeta: optional(PersistentWebViewStateMeta),
})
export type BrowserTab = ValueOf<typeof BrowserTab>

const printedBytes: Type<Uint8Array> = { ...bytes, print: (value) => `[${value.join(', ')}]` }

/** What a page needs to come back where it was: a sleeping tab's place and texts. */
export const BrowserWebViewStateSnapshot = printedRecord('BrowserWebViewStateSnapshot', {
  tabId: text,
  platform: text,
  schemaVersion: int64,
  stateKind: text,
  stateEncoding: text,
  stateBytes: printedBytes,
  sourceUrl: optional(text),
  capturedAtMs: int64,
  persistAllowed: bool,
  captureOsVersion: optional(text),
})
export type BrowserWebViewStateSnapshot = ValueOf<typeof BrowserWebViewStateSnapshot>
