import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { IconPicture, SiteIcon } from '../site_icons/SiteIcon.tsx'
import { findTab } from '../tabs/open_tabs.ts'

/** A tab may have an icon of its own; every other page has that of its site. */
export function SuggestionIcon({ suggestion, size }: { suggestion: OmniboxSuggestion; size: number }) {
  const { target, title, metadata = '{}' } = suggestion
  const { tabId = '' } = JSON.parse(metadata) as { tabId?: string }
  const icon = findTab(tabId)?.state.favicon
  return icon ? <IconPicture png={icon} size={size} /> : <SiteIcon url={target} title={title} size={size} />
}
