import {
  Bookmark,
  CircleAlert,
  CircleArrowDown,
  Clock,
  Hand,
  Info,
  type LucideIcon,
  Puzzle,
} from 'lucide-react'
import { IconTile } from '../../design/pieces/IconTile.tsx'
import { IconPicture, SiteIcon } from '../site_icons/SiteIcon.tsx'
import type { InternalPageTarget } from './internal_pages.ts'
import { currentEntry } from './navigation_history.ts'
import { type BrowserTabState, isHomeContent, pageOf, shownUrl } from './tab_state.ts'

export const ownPageIcons: Partial<Record<InternalPageTarget, LucideIcon>> = {
  bookmarks: Bookmark,
  history: Clock,
  onboarding: Hand,
  updates: CircleArrowDown,
  version: Info,
  extension: Puzzle,
  unknownInternal: CircleAlert,
}

/** The icon of the page that a tab shows. */
export function TabIcon({ state, size = 16 }: { readonly state: BrowserTabState; readonly size?: number }) {
  const { favicon, history } = state
  const ownIcon = ownPageIcons[pageOf(state)]
  if (ownIcon) return <IconTile icon={ownIcon} size={size} />
  if (isHomeContent(state)) {
    return (
      <img
        src="/icon.png"
        alt=""
        width={size}
        height={size}
        draggable={false}
        style={{ borderRadius: size / 4 }}
      />
    )
  }
  if (favicon) return <IconPicture png={favicon} size={size} />
  return <SiteIcon url={shownUrl(state)} title={currentEntry(history)?.title} size={size} />
}
