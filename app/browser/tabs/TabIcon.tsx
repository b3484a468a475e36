import { Bookmark, CircleArrowDown, Clock, Info, type LucideIcon } from 'lucide-react'
import { useMemo } from 'react'
import { IconTile } from '../../design/pieces/IconTile.tsx'
import { LetterAvatar } from '../../design/pieces/LetterAvatar.tsx'
import type { InternalPageTarget } from './internal_pages.ts'
import { type BrowserTabState, isHomeContent, pageOf, tabInitial } from './tab_state.ts'

const ownPageIcons: Partial<Record<InternalPageTarget, LucideIcon>> = {
  bookmarks: Bookmark,
  history: Clock,
  updates: CircleArrowDown,
  version: Info,
}

/** The icon of the page that a tab shows, or the first letter of its name. */
export function TabIcon({ state, size = 16 }: { readonly state: BrowserTabState; readonly size?: number }) {
  const { favicon } = state
  const ownIcon = ownPageIcons[pageOf(state)]
  const source = useMemo(() => favicon && `data:image/png;base64,${favicon.toBase64()}`, [favicon])
  if (ownIcon) return <IconTile icon={ownIcon} size={size} />
  const shown = isHomeContent(state) ? '/icon.png' : source
  if (!shown) return <LetterAvatar letters={tabInitial(state).toUpperCase()} size={size} />
  return (
    <img src={shown} alt="" width={size} height={size} draggable={false} style={{ borderRadius: size / 4 }} />
  )
}
