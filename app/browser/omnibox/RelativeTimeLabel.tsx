import { useEffect, useReducer } from 'react'
import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { type Texts, useTexts } from '../../l10n/l10n.ts'
import { displayUrlOf } from './display_url.ts'
import { describeVisitAge, visitAgeChangesInMs } from './visit_age.ts'

/** Where a suggestion leads and where it comes from. The age of a visit goes on while it is shown. */
export function RelativeTimeLabel({ suggestion }: { suggestion: OmniboxSuggestion }) {
  const { target, source, lastVisitedAt } = suggestion
  const texts = useTexts().browser.omnibox
  const [tick, refresh] = useReducer((count: number) => count + 1, 0)
  const visitedAt = source === 'history' ? lastVisitedAt : undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: each refresh waits for the next one
  useEffect(() => {
    if (visitedAt === undefined) return
    const timer = setTimeout(refresh, visitAgeChangesInMs(Date.now() - visitedAt))
    return () => clearTimeout(timer)
  }, [visitedAt, tick])
  return `${displayUrlOf(target)} · ${originOf(suggestion, texts)}`
}

function originOf({ source, lastVisitedAt }: OmniboxSuggestion, texts: Texts['browser']['omnibox']): string {
  switch (source) {
    case 'openTabs':
      return texts.openedTab
    case 'bookmarks':
      return texts.savedBookmark
    case 'wellKnownSites':
      return texts.source.site
    case 'urlCompletion':
      return texts.source.completion
    default:
      if (lastVisitedAt === undefined) return texts.source.history
      return describeVisitAge(Date.now() - lastVisitedAt, texts)
  }
}
