import { completeAddress } from '../../../protocol/address_completion.ts'
import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import {
  buildPageRequest,
  classifyAddressInput,
  mayBeSearch,
  suggestionSubmitText,
  type TextMeaning,
} from './address_input.ts'
import { readableAddress } from './readable_address.ts'

/** One line that can be chosen. */
export interface SuggestionRow {
  readonly id: string
  readonly submitText: string
  readonly meaning: TextMeaning
  /** None for typed words. */
  readonly suggestion?: OmniboxSuggestion | undefined
  /** Of a line that says that a page is open already: it leads there. */
  readonly tabId?: string | undefined
}

/** What stands in the field. */
const queryRowId = 'browser-omnibox-query'
/** The same as words, where it may be an address as well. */
const searchRowId = 'browser-omnibox-search'
/** So many letters of a name in one's own network are no chance. */
const fewestLetters = 3

export function isSearch({ kind }: OmniboxSuggestion): boolean {
  return kind === 'searchSuggestion' || kind === 'searchNavigation'
}

/** What the field adds to a text on the way to an address, in letters where it has some. */
export function completion(typed: string, address: string): string | undefined {
  return completeAddress(typed, readableAddress(address)) ?? completeAddress(typed, address)
}

/** The address that the field completes by itself. It never leads where the person has not been. */
export function findTopHit(
  suggestions: readonly OmniboxSuggestion[],
  query: string,
): OmniboxSuggestion | undefined {
  return suggestions.find((each) => {
    const text =
      isSearch(each) || each.source === 'wellKnownSites' ? undefined : completion(query, each.target)
    if (text === undefined) return false
    const isLongEnough = query.length >= fewestLetters || text === query
    return classifyAddressInput(text) || (isLongEnough && isNameOfNetwork(each, text))
  })
}

/** `intranet/wiki` is an address for those who have been there, and words for everybody else. */
export function isNameOfNetwork({ target, kind }: OmniboxSuggestion, text: string): boolean {
  const isName = kind !== 'searchSuggestion' && /^https?:\/\/[^./:]+(:\d+)?(?=$|[/?#])/i.test(target)
  return isName && completion(text, target) === text
}

interface PanelRows {
  /** What the field has completed, and the typed text where that is an address. */
  readonly addresses: readonly SuggestionRow[]
  /** The typed words, then everything else. */
  readonly others: readonly SuggestionRow[]
  /** Opened by Enter while the arrow keys have chosen nothing. */
  readonly meantId: string
}

/** Below an address field. `text` is all that stands there, with what the field has added by itself. */
export function panelRows({ suggestions, query }: Suggested, text: string): PanelRows {
  const typed = query.trim()
  const rowOf = rowsOf('browser-omnibox-suggestion-', query)
  const topHit = findTopHit(suggestions, typed)
  const isAddress = classifyAddressInput(typed)
  const known = suggestions.find((each) =>
    isAddress ? !isSearch(each) && completion(typed, each.target) === typed : isNameOfNetwork(each, typed),
  )
  const words: SuggestionRow = { id: queryRowId, submitText: typed, meaning: 'search' }
  const unknown: SuggestionRow = { ...words, meaning: 'address', suggestion: unknownPage(typed) }
  const leadsToPage = isAddress || known !== undefined
  const typedRow = known ? rowOf(known) : isAddress ? unknown : words
  const wordsBehind = leadsToPage ? { ...words, id: searchRowId } : words
  const searched = isAddress && !mayBeSearch(typed) ? [] : [wordsBehind]
  const isSearchedAlready = (each: OmniboxSuggestion) =>
    searched.length > 0 && isSearch(each) && each.title.toLowerCase() === typed.toLowerCase()
  const completed = topHit && topHit !== known ? [rowOf(topHit)] : []
  const others = suggestions
    .filter((each) => each !== topHit && each !== known && !isSearchedAlready(each))
    .map((each) => ({ ...rowOf(each), tabId: tabOf(each) }))
  const [meant = typedRow] = text.trim() === typed ? [] : completed
  return {
    addresses: leadsToPage ? [...completed, typedRow] : completed,
    others: [...searched, ...others],
    meantId: meant.id,
  }
}

function unknownPage(typed: string): OmniboxSuggestion {
  const { url } = buildPageRequest(typed)
  const origin = { source: 'urlCompletion', kind: 'urlCompletion' } as const
  return { ...origin, id: typed, title: '', subtitle: url, target: url, priority: 0, matchRanges: [] }
}

export function spotlightRows({ suggestions, query }: Suggested): readonly SuggestionRow[] {
  const rowOf = rowsOf('browser-spotlight-suggestion-', query)
  return suggestions.map((each) => ({ ...rowOf(each), tabId: tabOf(each) }))
}

/** Of a page that is open already. */
export function tabOf({ source, metadata }: OmniboxSuggestion): string | undefined {
  return source === 'openTabs' ? (JSON.parse(metadata ?? '{}') as { tabId?: string }).tabId : undefined
}

interface Suggested {
  readonly suggestions: readonly OmniboxSuggestion[]
  readonly query: string
}

function rowsOf(key: string, query: string) {
  return (suggestion: OmniboxSuggestion): SuggestionRow => ({
    id: key + suggestion.id,
    submitText: suggestionSubmitText(query, suggestion),
    meaning: isSearch(suggestion) ? 'search' : 'address',
    suggestion,
  })
}
