import { useAtomValue } from 'jotai'
import { AppWindow, ArrowLeft, ArrowRight, HatGlasses, Layers, Plus, RotateCw, X } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { GlassMenuButton } from '../../design/menus/GlassMenuButton.tsx'
import type { MenuSection } from '../../design/menus/menu_entry.ts'
import { pair } from '../../l10n/l10n.ts'
import { describeErrorForUser } from '../../shell/error_messages.ts'
import { ReadyPage } from '../../shell/ReadyPage.tsx'
import { followSystemBack } from '../pages/fullscreen/system_back.ts'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import { addressText, displayText, pageOf, shownUrl } from '../tabs/tab_state.ts'
import {
  activateTab,
  activeTabIdProvider,
  activeWindowProvider,
  closeTab,
  focusWindow,
  moveTabs,
  openNewTabInWindow,
  openWindow,
  workspaceGraphProvider,
} from '../workspace/workspace.ts'
import styles from './PlainShell.module.css'
import { typedAddress } from './typed_address.ts'

/** All windows and tabs behind the plainest controls. The workspace's scene takes its place. */
export function PlainShell() {
  const window = useAtomValue(activeWindowProvider)
  const tabId = useAtomValue(activeTabIdProvider)
  useEffect(followSystemBack, [])
  return (
    <div className={styles.shell} data-private={window?.settings.incognito}>
      <nav className={styles.tabs} aria-label={pair('标签页', 'Tabs')}>
        {window?.tabIds.map((id) => (
          <TabChip key={id} tabId={id} isActive={id === tabId} />
        ))}
        {window && (
          <CircleIconButton
            icon={Plus}
            size={32}
            tooltip={pair('新标签页', 'New Tab')}
            data-testid="new-tab"
            onPressed={() => void openNewTabInWindow(window.id)}
          />
        )}
      </nav>
      {tabId ? <Tab key={tabId} tabId={tabId} /> : <div className={styles.page} />}
      <WindowsMenu />
    </div>
  )
}

function TabChip({ tabId, isActive }: { tabId: string; isActive: boolean }) {
  const title = displayText(useAtomValue(browserTabProvider(tabId))) || pair('起始页', 'Start Page')
  return (
    <span className={styles.tab} data-active={isActive} data-testid={`tab-${tabId}`}>
      <button type="button" aria-current={isActive} title={title} onClick={() => void activateTab(tabId)}>
        {title}
      </button>
      <button type="button" aria-label={pair('关闭标签页', 'Close Tab')} onClick={() => void closeTab(tabId)}>
        <X size={14} />
      </button>
    </span>
  )
}

function Tab({ tabId }: { tabId: string }) {
  const state = useAtomValue(browserTabProvider(tabId))
  const navigation = findTab(tabId)?.navigation
  const isWebPage = pageOf(state) === 'webView'
  return (
    <>
      <div className={styles.bar}>
        <CircleIconButton
          icon={ArrowLeft}
          tooltip={pair('后退', 'Back')}
          data-testid="back"
          onPressed={navigation?.canGo(-1) ? () => navigation.go(-1) : undefined}
        />
        <CircleIconButton
          icon={ArrowRight}
          tooltip={pair('前进', 'Forward')}
          data-testid="forward"
          onPressed={navigation?.canGo(1) ? () => navigation.go(1) : undefined}
        />
        <CircleIconButton
          icon={state.isLoading ? X : RotateCw}
          tooltip={state.isLoading ? pair('停止', 'Stop') : pair('刷新', 'Reload')}
          data-testid="reload"
          onPressed={
            isWebPage ? () => (state.isLoading ? navigation?.stop() : void navigation?.reload()) : undefined
          }
        />
        <AddressField key={shownUrl(state)} tabId={tabId} shown={isWebPage ? addressText(state) : ''} />
        {state.isLoading && <progress className={styles.progress} max={100} value={state.progress} />}
      </div>
      <div className={styles.page}>
        {!isWebPage && <ReadyPage />}
        {isWebPage && !state.error && <PagePlaceholder tabId={tabId} />}
        {isWebPage && !!state.error && (
          <p role="alert" className={styles.failure}>
            {describeErrorForUser(state.error)}
          </p>
        )}
      </div>
    </>
  )
}

/** The live page stands exactly here. */
function PagePlaceholder({ tabId }: { tabId: string }) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const tab = findTab(tabId)
    const element = place.current
    if (!tab || !element) return
    tab.openPage()
    const follow = new ResizeObserver(() => {
      const { left, top, width, height } = element.getBoundingClientRect()
      tab.place({ left, top, width, height })
    })
    follow.observe(element)
    return () => {
      follow.disconnect()
      tab.place(undefined)
    }
  }, [tabId])
  return <div ref={place} className={styles.live} />
}

function AddressField({ tabId, shown }: { tabId: string; shown: string }) {
  const [text, setText] = useState(shown)
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const field = event.currentTarget.elements.namedItem('address') as HTMLInputElement
    const request = typedAddress(text)
    if (request && findTab(tabId)?.navigation.load(request)) return field.blur()
    field.setCustomValidity(pair('请输入网址，搜索功能即将推出。', 'Enter an address. Search is on its way.'))
    field.reportValidity()
  }
  return (
    <form className={styles.address} onSubmit={submit}>
      <input
        name="address"
        data-testid="address"
        value={text}
        placeholder={pair('输入网址', 'Enter an address')}
        aria-label={pair('网址', 'Address')}
        autoComplete="off"
        spellCheck={false}
        onFocus={(event) => event.currentTarget.select()}
        onChange={(event) => {
          event.currentTarget.setCustomValidity('')
          setText(event.currentTarget.value)
        }}
      />
    </form>
  )
}

function WindowsMenu() {
  const { windows } = useAtomValue(workspaceGraphProvider)
  const active = useAtomValue(activeWindowProvider)
  const activeTabId = useAtomValue(activeTabIdProvider)
  const ordinary = windows.filter(({ settings }) => !settings.incognito)
  const nameOf = (id: string) => {
    const index = ordinary.findIndex((window) => window.id === id)
    return index < 0 ? pair('无痕窗口', 'Private Window') : pair(`窗口 ${index + 1}`, `Window ${index + 1}`)
  }
  const targets = ordinary.filter(({ id }) => id !== active?.id)
  const sections: MenuSection[] = [
    {
      id: 'windows',
      entries: windows.map(({ id, tabIds, settings }) => ({
        id: `window-${id}`,
        title: nameOf(id),
        trailing: tabIds.length,
        icon: settings.incognito ? HatGlasses : AppWindow,
        selected: id === active?.id,
        onSelected: () => (tabIds.length > 0 ? focusWindow(id) : openNewTabInWindow(id)),
      })),
    },
    {
      id: 'commands',
      entries: [
        {
          id: 'new-window',
          title: pair('新建窗口', 'New Window'),
          icon: Plus,
          onSelected: () => openWindow({ focus: true }),
        },
        {
          id: 'move-tab',
          title: pair('移动标签页到', 'Move Tab to'),
          icon: Layers,
          enabled: !!activeTabId && !active?.settings.incognito && targets.length > 0,
          children: targets.map(({ id }) => ({
            id: `move-to-${id}`,
            title: nameOf(id),
            onSelected: () => activeTabId && moveTabs([activeTabId], { windowId: id }),
          })),
        },
      ],
    },
  ]
  return (
    <span className={styles.windows}>
      <GlassMenuButton
        buttonAnchor="bottomRight"
        sections={sections}
        triggerBuilder={(open) => (
          <CircleIconButton
            icon={Layers}
            tooltip={pair('窗口', 'Windows')}
            data-testid="windows"
            onPressed={open}
          />
        )}
      />
    </span>
  )
}
