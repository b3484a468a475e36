import { useAtomValue } from 'jotai'
import { Ellipsis, Link, List, SquareX, Trash2 } from 'lucide-react'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { currentTranslations, pair, useTexts } from '../../../l10n/l10n.ts'
import { FeatureDoor } from '../../../platform/feature_door.ts'
import { store } from '../../../platform/store.ts'
import {
  browserWindowProvider,
  type WorkspaceWindow,
  workspaceGraphProvider,
} from '../../workspace/workspace.ts'
import { closingTabsProvider } from '../closing_tabs.ts'
import { closeAllFromScreen, closeWindowFromScreen, copyLinks, linksOf } from '../overview_commands.ts'
import { manageTabGroups } from '../tab_groups/manage_tab_groups.tsx'
import { tabGroupsProvider } from '../tab_groups/tab_groups.ts'

/** What can be done with all tabs of a window, in this order. A feature adds its own. */
export const windowActions = new FeatureDoor<
  'manageTabGroups' | 'copyLinks' | 'bookmarkTabs',
  (window: WorkspaceWindow) => MenuEntry
>(['manageTabGroups', 'copyLinks', 'bookmarkTabs'])

windowActions.add('manageTabGroups', () => ({
  id: 'manage-tab-groups',
  title: currentTranslations().browser.tabOverview.manageTabGroups,
  icon: List,
  enabled: store.get(tabGroupsProvider).length > 0,
  onSelected: manageTabGroups,
}))

windowActions.add('copyLinks', ({ tabIds }) => {
  const links = linksOf(tabIds)
  return {
    id: 'copy-tab-links',
    title: currentTranslations().browser.tabOverview.copyTabLinks({ count: links.length }),
    icon: Link,
    enabled: links.length > 0,
    onSelected: () => copyLinks(links),
  }
})

export function MoreActions({ windowId }: { readonly windowId: string }) {
  const texts = useTexts().browser.tabOverview
  const window = useAtomValue(browserWindowProvider(windowId))
  const { windows } = useAtomValue(workspaceGraphProvider)
  const canClose =
    window?.type === 'normal' && windows.some(({ id, type }) => id !== windowId && type === 'normal')
  const closing = useAtomValue(closingTabsProvider)
  const remaining = window?.tabIds.some((tabId) => !closing.has(tabId)) ?? false
  return (
    <GlassMenuButton
      icon={Ellipsis}
      label={texts.moreActions}
      data-testid="browser-tab-more-button"
      buttonAnchor="topRight"
      menuWidth={Math.min(Math.max(innerWidth - 32, 1), 256)}
      sections={[
        {
          id: 'tab-actions',
          entries: window ? windowActions.entries().map(([, entry]) => entry(window)) : [],
        },
        {
          id: 'close-tabs',
          entries: [
            {
              id: 'close_all_tabs',
              title: texts.closeAllTabs,
              icon: Trash2,
              destructive: true,
              enabled: remaining,
              onSelected: () => closeAllFromScreen(windowId),
            },
            {
              id: 'close_window',
              title: pair('关闭窗口', 'Close Window'),
              icon: SquareX,
              destructive: true,
              enabled: canClose,
              onSelected: () => closeWindowFromScreen(windowId),
            },
          ],
        },
      ]}
    />
  )
}
