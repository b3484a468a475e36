import { useDeferredValue, useRef, useState } from 'react'
import { useTexts } from '../../../l10n/l10n.ts'
import type { WorkspaceWindow } from '../../workspace/workspace.ts'
import styles from './TabStrip.module.css'
import { TabTile } from './TabTile.tsx'

/** A first frame does not wait for hundreds of tabs. */
const tabsAtFirst = 12

/** The tabs of one window beside each other. They share its width, and scroll once they are too many. */
export function TabStrip({ window }: { readonly window: WorkspaceWindow }) {
  const label = useTexts().browser.desktopChrome.tabGroups
  const strip = useRef<HTMLElement>(null)
  const [known] = useState(() => new Set(window.tabIds))
  const showsAllTabs = useDeferredValue(true, false)
  const last = Math.max(tabsAtFirst, window.tabIds.indexOf(window.activeTabId ?? '') + 1)
  const tabIds = showsAllTabs ? window.tabIds : window.tabIds.slice(last - tabsAtFirst, last)
  return (
    <nav
      ref={strip}
      className={styles.strip}
      aria-label={label}
      data-testid="browser-desktop-tab-strip"
      onWheel={({ deltaX, deltaY, ctrlKey }) => {
        if (ctrlKey) return
        strip.current?.scrollBy({
          left: Math.abs(deltaY) >= Math.abs(deltaX) ? deltaY : 0,
          behavior: 'instant',
        })
      }}
    >
      {tabIds.map((id) => (
        <TabTile
          key={id}
          tabId={id}
          isActive={id === window.activeTabId}
          layout="strip"
          isNew={!known.has(id)}
          data-testid={`tab-${id}`}
        />
      ))}
    </nav>
  )
}
