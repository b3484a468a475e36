import { type CSSProperties, useDeferredValue, useLayoutEffect, useRef, useState } from 'react'
import { firstRows, updateRows } from '../../../design/motion/components/list_rows.ts'
import { reducesMotion } from '../../../design/motion/reduced_motion.ts'
import { pair } from '../../../l10n/l10n.ts'
import { submitInNewTab, takesDroppedAddress } from '../../omnibox/omnibox.ts'
import type { WorkspaceWindow } from '../../workspace/workspace.ts'
import styles from './TabStrip.module.css'
import { TabTile } from './TabTile.tsx'
import { useFreeRoom } from './use_free_room.ts'
import { useStillTabs } from './use_still_tabs.ts'
import { useTabScale } from './use_tab_scale.ts'

/** A first frame does not wait for hundreds of tabs. */
const tabsAtFirst = 12
const keyOf = (tabId: string) => tabId

/**
 * The tabs of one window beside each other. They share its width, and scroll once they are too many; two fingers make
 * them wider and narrower.
 */
export function TabStrip({ window }: { readonly window: WorkspaceWindow }) {
  const { activeTabId } = window
  const strip = useRef<HTMLElement>(null)
  const { shownTabIds: tabIds, isPointerThere, noteClosing, pointer } = useStillTabs(window)
  const scale = useTabScale(strip, tabIds.length)
  const freeRoom = useFreeRoom(strip, tabIds, isPointerThere)
  const [known] = useState(() => new Set(tabIds))
  const [list, setList] = useState(() => ({ tabIds, rows: firstRows(tabIds, keyOf) }))
  if (list.tabIds !== tabIds) {
    const rows = updateRows(list.rows, tabIds, keyOf)
    setList({ tabIds, rows: reducesMotion() ? rows.filter(({ isLeaving }) => !isLeaving) : rows })
  }
  const forget = (id: number) =>
    setList((current) => ({ ...current, rows: current.rows.filter((row) => row.id !== id) }))
  const showsAllTabs = useDeferredValue(true, false)
  // Those that come before it push the one in front out of sight.
  useLayoutEffect(() => {
    if (!showsAllTabs) return
    const inFront = strip.current?.querySelector('[data-active="true"]')
    inFront?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [showsAllTabs])
  const last = Math.max(tabsAtFirst, tabIds.indexOf(activeTabId ?? '') + 1)
  const rows = showsAllTabs ? list.rows : list.rows.slice(last - tabsAtFirst, last)
  return (
    <nav
      {...pointer}
      {...takesDroppedAddress(submitInNewTab)}
      ref={strip}
      className={styles.strip}
      style={{ '--tabs': tabIds.length, '--scale': scale, '--free-room': `${freeRoom}px` } as CSSProperties}
      data-scaled={scale !== 1}
      aria-label={pair('标签页', 'Tabs')}
      data-testid="browser-desktop-tab-strip"
      onWheel={({ deltaX, deltaY, ctrlKey }) => {
        if (ctrlKey) return
        strip.current?.scrollBy({
          left: Math.abs(deltaY) >= Math.abs(deltaX) ? deltaY : 0,
          behavior: 'instant',
        })
      }}
    >
      {rows.map(({ id, key: tabId, isLeaving }) => {
        const isOpen = !isLeaving && window.tabIds.includes(tabId)
        return (
          <TabTile
            key={id}
            tabId={tabId}
            isActive={tabId === activeTabId}
            layout="strip"
            isNew={!known.has(tabId)}
            isMissing={!isOpen && !isLeaving}
            onClosing={() => noteClosing(tabId)}
            onGone={isLeaving ? () => forget(id) : undefined}
            data-testid={isOpen ? `tab-${tabId}` : undefined}
          />
        )
      })}
    </nav>
  )
}
