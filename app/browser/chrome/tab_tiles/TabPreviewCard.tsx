import { Moon } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { useTexts } from '../../../l10n/l10n.ts'
import { TabPicture } from '../../overview/pictures/TabPicture.tsx'
import { type BrowserTabState, pageOf, shownUrl } from '../../tabs/tab_state.ts'
import styles from './TabPreviewCard.module.css'

interface TabPreviewCardProps {
  readonly state: BrowserTabState
  readonly label: string
  /** The place of the tile that it hangs from. */
  readonly below: DOMRect
}

/** What is in a tab, seen before it comes to the front. */
export function TabPreviewCard({ state, label, below }: TabPreviewCardProps) {
  const texts = useTexts().browser
  const card = useRef<HTMLDivElement>(null)
  // Above everything, or the bar that it belongs to would cut it off.
  useLayoutEffect(() => card.current?.showPopover(), [])
  const width = Math.min(280, innerWidth - 16)
  const left = Math.min(Math.max(below.left, 8), Math.max(innerWidth - width - 8, 8))
  const host = URL.parse(shownUrl(state))?.host
  const { executionPhase, tab } = state
  const isWebPage = pageOf(state) === 'webView'
  const notes: Partial<Record<typeof executionPhase, string>> = {
    sleeping: texts.sleepingTab,
    frozen: texts.frozenTab,
  }
  const note = isWebPage ? notes[executionPhase] : undefined
  return (
    <div
      ref={card}
      popover="manual"
      className={styles.card}
      style={{ left, top: below.bottom + 6, width }}
      data-testid={`browser-desktop-tab-preview-${tab.id}`}
    >
      {(state.picture || !isWebPage) && (
        <div className={styles.picture}>
          <TabPicture tabId={tab.id} width={width} height={150} />
        </div>
      )}
      <div className={styles.words}>
        <strong>{label}</strong>
        {isWebPage && host && <span>{host}</span>}
        {note && (
          <span className={styles.note}>
            <Moon size={14} aria-hidden /> {note}
          </span>
        )}
      </div>
    </div>
  )
}
