import { Layers2, Sparkles, SquareStack } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { SliverReveal } from '../../../design/motion/components/SliverReveal.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import {
  focusWindow,
  openNewTabInWindow,
  renameWindow,
  sayFailure,
  type WorkspaceWindow,
} from '../../workspace/workspace.ts'
import { showBesideFront } from '../tab_tiles/show_beside_front.ts'
import { TabTile } from '../tab_tiles/TabTile.tsx'
import { NameEditor } from './NameEditor.tsx'
import { SideBarEntry } from './SideBarEntry.tsx'
import { isTabGroup } from './side_bar_windows.ts'

interface WindowSectionProps {
  readonly window: WorkspaceWindow
  readonly isCurrent: boolean
}

const tileKey = (tabId: string | undefined) => `browser-desktop-sidebar-tab-${tabId}`

/** One window with its tabs. A group is renamed in place: with a right click, a long press, the menu key or F2. */
export function WindowSection({ window, isCurrent }: WindowSectionProps) {
  const texts = useTexts().browser
  const [isExpanded, setExpanded] = useState(isCurrent)
  const [isRenaming, setRenaming] = useState(false)
  useEffect(() => {
    if (isCurrent) setExpanded(true)
  }, [isCurrent])
  const { id, tabIds } = window
  const section = useRef<HTMLElement>(null)
  const knownTabIds = useRef(tabIds)
  useEffect(() => {
    const opened = tabIds.findLast((tabId) => !knownTabIds.current.includes(tabId))
    knownTabIds.current = tabIds
    const tile = section.current?.querySelector<HTMLElement>(`[data-testid="${tileKey(opened)}"]`)
    if (tile) showBesideFront(tile)
  }, [tabIds])
  const name = window.name?.trim() ?? ''
  const isGroup = isTabGroup(window)
  const isOfAgents = window.type === 'agent'
  const canRename = isGroup && !isOfAgents
  const rename = async (newName: string) => {
    const isDone = newName === name || (await sayFailure(renameWindow(id, newName)))
    if (isDone) setRenaming(false)
    return isDone
  }
  const press = () => {
    if (isCurrent) return setExpanded(!isExpanded)
    setExpanded(true)
    void (tabIds.length > 0 ? sayFailure(focusWindow(id)) : openNewTabInWindow(id))
  }
  const [Icon, label] = isOfAgents
    ? [Sparkles, texts.tabOverview.agentWorkspaceSegment]
    : isGroup
      ? [SquareStack, name]
      : [Layers2, texts.tabOverview.tabCount({ count: tabIds.length })]
  return (
    <section ref={section} data-testid={`${isGroup ? 'sidebar-tab-group' : 'sidebar-default-window'}-${id}`}>
      {isRenaming ? (
        <NameEditor name={name} onSubmit={rename} onCancel={() => setRenaming(false)} />
      ) : (
        <SideBarEntry
          icon={<Icon size={19} aria-hidden />}
          isExpanded={isExpanded}
          onClick={press}
          onKeyDown={({ key }) => key === 'F2' && canRename && setRenaming(true)}
          onContextMenu={(event) => {
            event.preventDefault()
            if (canRename) setRenaming(true)
          }}
        >
          {label}
        </SideBarEntry>
      )}
      <SliverReveal isOpen={isExpanded} durationMs={220}>
        {tabIds.map((tabId) => (
          <TabTile
            key={tabId}
            tabId={tabId}
            isActive={isCurrent && tabId === window.activeTabId}
            layout="sideBar"
            data-testid={tileKey(tabId)}
          />
        ))}
      </SliverReveal>
    </section>
  )
}
