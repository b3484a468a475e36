import { ArrowRight, Check, CircleX, Copy, Layers, Link, Volume2, VolumeX, X } from 'lucide-react'
import { createElement } from 'react'
import { BrowserWindowSettings } from '../../../../protocol/workspace/windows.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { FeatureDoor } from '../../../platform/feature_door.ts'
import { store } from '../../../platform/store.ts'
import { isMuted, soundCommandName, toggleSound } from '../../pages/sound/tab_sound.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { pageOf } from '../../tabs/tab_state.ts'
import {
  duplicateTab,
  moveTabs,
  sayFailure,
  type WorkspaceWindow,
  windowOfTab,
  workspaceGraphProvider,
} from '../../workspace/workspace.ts'
import { closeOthersFromScreen, copyLinks, linksOf } from '../overview_commands.ts'

interface CardMenu {
  /** As the card's own button does it. */
  readonly close: () => void
}

/** What a feature adds for one tab; nothing where it has nothing to offer. */
type TabMenuPart = (tabId: string, card: CardMenu) => readonly MenuEntry[]

const order = [
  'agentClaim',
  'extensions',
  'copyLink',
  'duplicate',
  'move',
  'sound',
  'agentRelease',
  'close',
  'closeOthers',
] as const

/** The menu of a tab's card. */
export const tabMenu = new FeatureDoor<(typeof order)[number], TabMenuPart>(order)

export function tabMenuEntries(tabId: string, card: CardMenu): readonly MenuEntry[] {
  return tabMenu.entries().flatMap(([, part]) => part(tabId, card))
}

const texts = () => currentTranslations().browser.tabOverview
const rowHeight = 48

function windowName({ name, tabIds }: WorkspaceWindow): string {
  return name || texts().tabCount({ count: tabIds.length })
}

tabMenu.add('copyLink', (tabId) => [
  {
    id: 'tab-copy-link',
    title: texts().copyLink,
    icon: Link,
    rowHeight,
    enabled: linksOf([tabId]).length > 0,
    onSelected: () => copyLinks(linksOf([tabId])),
  },
])

tabMenu.add('duplicate', (tabId) => [
  {
    id: 'tab-duplicate',
    title: texts().duplicateTab,
    icon: Copy,
    rowHeight,
    onSelected: () => sayFailure(duplicateTab(tabId)),
  },
])

tabMenu.add('move', (tabId) => {
  const graph = store.get(workspaceGraphProvider)
  const own = windowOfTab(graph, tabId)
  if (!own) return []
  const targets = graph.windows.filter(
    ({ type, settings }) => type === own.type && BrowserWindowSettings.equal(settings, own.settings),
  )
  return [
    {
      id: 'tab-move',
      title: texts().moveTab,
      icon: ArrowRight,
      rowHeight,
      enabled: targets.length > 1,
      children: targets.map((window) => ({
        id: `tab-move-${window.id}`,
        title: windowName(window),
        icon: Layers,
        rowHeight,
        trailing: window === own && createElement(Check, { size: 18, 'aria-hidden': true }),
        enabled: window !== own,
        onSelected: () => sayFailure(moveTabs([tabId], { windowId: window.id })),
      })),
    },
  ]
})

tabMenu.add('sound', (tabId) => {
  const tab = findTab(tabId)
  if (!tab || (pageOf(tab.state) !== 'webView' && !isMuted(tab.state))) return []
  return [
    {
      id: 'tab-sound',
      title: soundCommandName(tab.state),
      icon: isMuted(tab.state) ? Volume2 : VolumeX,
      rowHeight,
      onSelected: () => toggleSound(tab),
    },
  ]
})

tabMenu.add('close', (_, { close }) => [
  {
    id: 'tab-close',
    title: texts().closeTab,
    icon: X,
    rowHeight,
    destructive: true,
    onSelected: close,
  },
  { id: 'tab-close-divider', kind: 'divider' },
])

tabMenu.add('closeOthers', (tabId) => [
  {
    id: 'tab-close-others',
    title: texts().closeOtherTabs,
    icon: CircleX,
    rowHeight,
    destructive: true,
    enabled: (windowOfTab(store.get(workspaceGraphProvider), tabId)?.tabIds.length ?? 0) > 1,
    onSelected: () => closeOthersFromScreen(tabId),
  },
])
