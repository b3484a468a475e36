import { useAtomValue } from 'jotai'
import { Plus, Sparkles } from 'lucide-react'
import { useFlagMotion, useMotionStyle, useWhile } from '../../../design/motion/motion.ts'
import { type Texts, useTexts } from '../../../l10n/l10n.ts'
import { openNewTab } from '../../scene/scene.ts'
import { type WorkspaceWindow, windowById, workspaceGraphProvider } from '../../workspace/workspace.ts'
import { agentTaskCountProvider } from '../card_marks.ts'
import { openWindowInView } from '../overview_commands.ts'
import { windowPager } from '../overview_windows.ts'
import { tabQueryProvider } from '../tab_search.ts'
import { WindowBar, type WindowBarEntry } from '../window_bar/WindowBar.tsx'
import { chosenWindowId } from '../window_pager/window_pager.ts'
import styles from './OverviewChrome.module.css'

/** Moves between the windows, opens a tab in the one in view, or goes back into it. */
export function BottomBar({ width }: { readonly width: number }) {
  const texts = useTexts().browser.tabOverview
  const graph = useAtomValue(workspaceGraphProvider)
  const state = useAtomValue(windowPager.stateProvider)
  const windowId = chosenWindowId(state)
  const taskCount = useAtomValue(agentTaskCountProvider)
  const isSearching = useAtomValue(tabQueryProvider(windowId ?? '')) !== undefined
  const giveWay = useFlagMotion(isSearching, { durationMs: 260 })
  const style = useMotionStyle([giveWay], (progress) => ({
    translate: `0 ${20 * progress}px`,
    opacity: 1 - progress,
  }))
  const last = graph.windows.length
  const selectedIndex = useWhile(windowPager.position, (position) =>
    Math.min(Math.max(Math.round(position), 0), last),
  )
  const entries: readonly WindowBarEntry[] = [
    ...graph.windows.map((window) => windowEntry(window, texts, taskCount)),
    { key: 'browser-window-create-tab', label: texts.newWindow, icon: Plus, isIconOnly: true },
  ]
  const isEmpty = (windowById(graph, windowId)?.tabIds.length ?? 0) === 0
  return (
    <div ref={style} className={styles.bottomBar} inert={isSearching}>
      <WindowBar
        entries={entries}
        selectedIndex={selectedIndex}
        position={windowPager.position}
        width={width}
        onSelected={(index) => windowPager.select(index)}
        onDragStart={() => windowPager.beginSliderDrag()}
        onDragged={(slots) => windowPager.dragSlider(slots)}
        onDragEnd={(slotsPerSecond) => windowPager.releaseSlider(slotsPerSecond)}
        addLabel={texts.newTab}
        onAdd={windowId === undefined ? undefined : () => void openNewTab(windowId)}
        doneLabel={texts.done}
        onDone={isEmpty ? undefined : openWindowInView}
      />
    </div>
  )
}

function windowEntry(
  { id, name, type, tabIds }: WorkspaceWindow,
  texts: Texts['browser']['tabOverview'],
  taskCount: number,
) {
  const key = `browser-window-tab-${id}`
  if (type === 'agent') return { key, label: texts.agentWorkspaceSegment, icon: Sparkles, badge: taskCount }
  if (type === 'private') return { key, label: texts.privateSegment }
  return { key, label: name || texts.tabCount({ count: tabIds.length }) }
}
