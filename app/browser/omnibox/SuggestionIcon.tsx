import { Globe } from 'lucide-react'
import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { findTab } from '../tabs/open_tabs.ts'

/** A tab has its own icon, every other page the globe. */
export function SuggestionIcon({ suggestion, size }: { suggestion: OmniboxSuggestion; size: number }) {
  const { tabId } = JSON.parse(suggestion.metadata ?? '{}') as { tabId?: string }
  const icon = findTab(tabId ?? '')?.state.favicon
  if (!icon) return <Globe size={size} aria-hidden />
  return <img src={`data:image/png;base64,${icon.toBase64()}`} alt="" width={size} height={size} />
}
