import { useAtomValue } from 'jotai'
import { AppWindow, ArrowLeft, ArrowRight, HatGlasses, Layers, Plus, X } from 'lucide-react'
import { useDeferredValue, useEffect, useEffectEvent, useMemo, useRef } from 'react'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { GlassMenuButton } from '../../design/menus/GlassMenuButton.tsx'
import type { MenuEntry, MenuSection } from '../../design/menus/menu_entry.ts'
import { pair } from '../../l10n/l10n.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { AddressCapsule } from '../chrome/AddressCapsule.tsx'
import { MainMenuButton } from '../chrome/menus/MainMenuButton.tsx'
import { PageMenuButton } from '../chrome/menus/PageMenuButton.tsx'
import { addressEditor, BottomAddressBar, DesktopAddressField } from '../omnibox/omnibox.ts'
import { openNewTab, openTab } from '../scene/scene.ts'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import { displayText, isHomeContent } from '../tabs/tab_state.ts'
import {
  activateTab,
  activeTabIdProvider,
  activeWindowProvider,
  canGoBackInTab,
  closeTab,
  closeWindow,
  focusWindow,
  goBackInTab,
  moveTabs,
  openNewTabInWindow,
  openWindow,
  type WorkspaceWindow,
  workspaceGraphProvider,
} from '../workspace/workspace.ts'
import styles from './PlainControls.module.css'

/** A first frame does not wait for hundreds of tabs. */
const tabsAtFirst = 12

/** The tabs of the window in front, until the tab strip comes. */
export function TabChips({ window }: { readonly window: WorkspaceWindow }) {
  const tabId = useAtomValue(activeTabIdProvider)
  const showsAllTabs = useDeferredValue(true, false)
  const last = Math.max(tabsAtFirst, window.tabIds.indexOf(tabId ?? '') + 1)
  const tabIds = showsAllTabs ? window.tabIds : window.tabIds.slice(last - tabsAtFirst, last)
  return (
    <nav className={styles.tabs} aria-label={pair('标签页', 'Tabs')}>
      {window.settings.incognito && (
        <span className={styles.private}>
          <HatGlasses size={18} aria-hidden /> {pair('无痕', 'Private')}
        </span>
      )}
      {tabIds.map((id, place) => (
        <TabChip key={id} tabId={id} isActive={id === tabId} place={place} />
      ))}
      <CircleIconButton
        icon={Plus}
        size={32}
        className={styles.newTab ?? ''}
        tooltip={pair('新标签页', 'New Tab')}
        data-testid="new-tab"
        onPressed={() => void openNewTab(window.id)}
      />
    </nav>
  )
}

function TabChip({ tabId, isActive, place }: { tabId: string; isActive: boolean; place: number }) {
  const state = useAtomValue(browserTabProvider(tabId))
  const title = displayText(state) || pair('起始页', 'Start Page')
  const chip = useRef<HTMLSpanElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it stays in sight also when others come before it
  useEffect(() => {
    if (isActive) chip.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [isActive, place])
  return (
    <span ref={chip} className={styles.tab} data-active={isActive} data-testid={`tab-${tabId}`}>
      <button type="button" aria-current={isActive} title={title} onClick={() => void openTab(tabId)}>
        {state.favicon && <PageIcon png={state.favicon} />}
        {title}
      </button>
      <button type="button" aria-label={pair('关闭标签页', 'Close Tab')} onClick={() => void closeTab(tabId)}>
        <X size={14} />
      </button>
    </span>
  )
}

function PageIcon({ png }: { png: Uint8Array }) {
  const source = useMemo(() => `data:image/png;base64,${png.toBase64()}`, [png])
  return <img className={styles.icon} src={source} alt="" />
}

/** The buttons and the address of the tab in front, and the menu of all windows. */
export function PageControls({ tabId }: { readonly tabId: string }) {
  const state = useAtomValue(browserTabProvider(tabId))
  const navigation = findTab(tabId)?.navigation
  const isDesktop = useAtomValue(desktopLayoutProvider)
  // Whoever comes to the start page begins to type.
  const arrive = useEffectEvent(() => {
    if (isDesktop && isHomeContent(state)) addressEditor.placeCaretAtEnd()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each tab that comes to the front
  useEffect(() => arrive(), [tabId])
  return (
    <div className={styles.controls}>
      <CircleIconButton
        icon={ArrowLeft}
        tooltip={pair('后退', 'Back')}
        data-testid="back"
        onPressed={canGoBackInTab(tabId) ? () => void goBackInTab(tabId) : undefined}
      />
      <CircleIconButton
        icon={ArrowRight}
        tooltip={pair('前进', 'Forward')}
        data-testid="forward"
        onPressed={navigation?.canGo(1) ? () => navigation.go(1) : undefined}
      />
      {isDesktop ? (
        <DesktopAddressField leading={<PageMenuButton />} />
      ) : (
        <AddressCapsule tabId={tabId}>
          <BottomAddressBar leading={<PageMenuButton />} />
        </AddressCapsule>
      )}
      {isDesktop && <WindowsMenu activeTabId={tabId} />}
      <MainMenuButton />
      {!isDesktop && state.isLoading && (
        <progress className={styles.progress} max={100} value={state.progress} />
      )}
    </div>
  )
}

export function WindowsMenu({ activeTabId }: { readonly activeTabId: string }) {
  const { windows } = useAtomValue(workspaceGraphProvider)
  const active = useAtomValue(activeWindowProvider)
  if (!active) return undefined
  const ordinary = windows.filter(({ settings }) => !settings.incognito)
  const nameOf = ({ id, name, settings }: WorkspaceWindow) => {
    const number = ordinary.findIndex((window) => window.id === id) + 1
    if (settings.incognito) return pair('无痕窗口', 'Private Window')
    return name || pair(`窗口 ${number}`, `Window ${number}`)
  }
  const newWindow = { title: pair('新建窗口', 'New Window'), icon: Plus }
  const moveTab = async (tabId: string, windowId: string) => {
    await moveTabs([tabId], { windowId })
    await activateTab(tabId)
  }
  const targets: MenuEntry[] = ordinary
    .filter(({ id }) => id !== active.id)
    .map((window) => ({
      id: `move-to-${window.id}`,
      title: nameOf(window),
      icon: AppWindow,
      onSelected: () => activeTabId && moveTab(activeTabId, window.id),
    }))
  const sections: MenuSection[] = [
    {
      id: 'windows',
      entries: windows.map((window) => ({
        id: `window-${window.id}`,
        title: nameOf(window),
        trailing: window.tabIds.length,
        icon: window.settings.incognito ? HatGlasses : AppWindow,
        selected: window.id === active.id,
        onSelected: () => (window.tabIds.length > 0 ? focusWindow(window.id) : openNewTabInWindow(window.id)),
      })),
    },
    {
      id: 'commands',
      entries: [
        { id: 'new-window', ...newWindow, onSelected: () => openWindow({ focus: true }) },
        {
          id: 'move-tab',
          title: pair('移动标签页到', 'Move Tab to'),
          icon: Layers,
          enabled: !!activeTabId && !active.settings.incognito,
          children: [
            ...targets,
            {
              id: 'move-to-new',
              ...newWindow,
              onSelected: () => openWindow({ moveTabId: activeTabId, focus: true }),
            },
          ],
        },
        {
          id: 'close-window',
          title: pair('关闭窗口', 'Close Window'),
          icon: X,
          destructive: true,
          onSelected: () => closeWindow(active.id),
        },
      ],
    },
  ]
  return (
    <GlassMenuButton
      icon={Layers}
      label={pair('窗口', 'Windows')}
      data-testid="windows"
      buttonAnchor="bottomRight"
      sections={sections}
    />
  )
}
