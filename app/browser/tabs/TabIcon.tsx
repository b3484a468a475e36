import { useMemo } from 'react'
import { LetterAvatar } from '../../design/pieces/LetterAvatar.tsx'
import { type BrowserTabState, isHomeContent, tabInitial } from './tab_state.ts'

/** The icon of the page that a tab shows, or the first letter of its name. */
export function TabIcon({ state, size = 16 }: { readonly state: BrowserTabState; readonly size?: number }) {
  const { favicon } = state
  const source = useMemo(() => favicon && `data:image/png;base64,${favicon.toBase64()}`, [favicon])
  const shown = isHomeContent(state) ? '/icon.png' : source
  if (!shown) return <LetterAvatar letters={tabInitial(state).toUpperCase()} size={size} />
  return (
    <img src={shown} alt="" width={size} height={size} draggable={false} style={{ borderRadius: size / 4 }} />
  )
}
