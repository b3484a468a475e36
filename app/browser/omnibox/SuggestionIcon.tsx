import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { IconTile } from '../../design/pieces/IconTile.tsx'
import { IconPicture, SiteIcon } from '../site_icons/SiteIcon.tsx'
import { resolveInternalPage } from '../tabs/internal_pages.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { ownPageIcons } from '../tabs/TabIcon.tsx'
import { tabOf } from './suggestion_rows.ts'

/** A tab may have an icon of its own; every other page has that of its site. */
export function SuggestionIcon({ suggestion, size }: { suggestion: OmniboxSuggestion; size: number }) {
  const { target, title } = suggestion
  const ownIcon = ownPageIcons[resolveInternalPage(target)]
  if (ownIcon) return <IconTile icon={ownIcon} size={size} />
  const icon = findTab(tabOf(suggestion) ?? '')?.state.favicon
  return icon ? <IconPicture png={icon} size={size} /> : <SiteIcon url={target} title={title} size={size} />
}
