import { OmniboxError } from './errors.ts'
import {
  bool,
  enumeration,
  handle,
  int32,
  int64,
  json,
  list,
  newHandle,
  operation,
  optional,
  printedRecord,
  record,
  text,
  uint32,
  type ValueOf,
} from './wire/wire.ts'

/** Where a suggestion comes from. */
export const OmniboxSuggestionSource = enumeration('OmniboxSuggestionSource', [
  'urlCompletion',
  'searchEngineSuggestions',
  'wellKnownSites',
  'history',
  'bookmarks',
  'openTabs',
])
export type OmniboxSuggestionSource = ValueOf<typeof OmniboxSuggestionSource>

/** What choosing it does. */
export const OmniboxSuggestionKind = enumeration('OmniboxSuggestionKind', [
  'navigate',
  'searchSuggestion',
  'searchNavigation',
  'urlCompletion',
])
export type OmniboxSuggestionKind = ValueOf<typeof OmniboxSuggestionKind>

/** A part of the title that was looked for; the end is behind it. */
export const MatchRange = printedRecord('MatchRange', { start: uint32, end: uint32 })

export const OmniboxSuggestion = printedRecord('OmniboxSuggestion', {
  id: text,
  title: text,
  subtitle: text,
  /** The address to open, or the words to search for. */
  target: text,
  source: OmniboxSuggestionSource,
  kind: OmniboxSuggestionKind,
  priority: int32,
  lastVisitedAt: optional(int64),
  faviconUrl: optional(text),
  matchRanges: list(MatchRange),
  /** More about it, as the text of a JSON object. */
  metadata: optional(text),
})
export type OmniboxSuggestion = ValueOf<typeof OmniboxSuggestion>

export interface SourceConfig {
  readonly enabled: boolean
  readonly weight: number
}

/** Which sources are asked and how much each counts. */
export type OmniboxSourceConfig = Readonly<Record<OmniboxSuggestionSource, SourceConfig>> & {
  readonly maxSuggestionsPerSource: number
  readonly maxTotalSuggestions: number
  /** Who types there sees the private tabs and no others. */
  readonly inPrivateWindow?: boolean
}

export const SearchEngine = record('SearchEngine', {
  id: text,
  name: text,
  homeUrl: text,
  searchUrlTemplate: text,
  suggestionApiUrl: optional(text),
  iconUrl: optional(text),
  isCustom: bool,
})
export type SearchEngine = ValueOf<typeof SearchEngine>

const omnibox = handle('BrowserOmnibox')
const fails = OmniboxError

export const createBrowserOmnibox = operation(138, 'browserOmnibox.new', {
  gives: newHandle('BrowserOmnibox'),
})
export const getDefaultSearchEngine = operation(137, 'getDefaultSearchEngine', {
  takes: { omnibox },
  gives: optional(SearchEngine),
  fails,
})
export const setDefaultSearchEngine = operation(141, 'setDefaultSearchEngine', {
  takes: { omnibox, engineId: text },
  fails,
})
export const getOmniboxSuggestions = operation(143, 'getOmniboxSuggestionsFromSelectedSources', {
  takes: { omnibox, query: text, limit: int32, sources: json<OmniboxSourceConfig>('OmniboxSourceConfig') },
  gives: list(OmniboxSuggestion),
  fails,
})
