import { useAtomValue } from 'jotai'
import {
  ChevronDown,
  ChevronLeft,
  ChevronRight,
  EyeOff,
  type LucideIcon,
  PanelLeft,
  Plus,
  Share,
} from 'lucide-react'
import { useEffect, useEffectEvent, useLayoutEffect } from 'react'
import { GlassMenuButton } from '../../design/menus/GlassMenuButton.tsx'
import { useFlagMotion, useMotionStyle, useWhile } from '../../design/motion/motion.ts'
import { HoverTip } from '../../design/pieces/HoverTip.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { currentTranslations, pair, useTexts } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { addressEditor, DesktopAddressField } from '../omnibox/omnibox.ts'
import { presentationProvider } from '../reader/presentation/presentation.ts'
import { openNewTab } from '../scene/scene.ts'
import { stage } from '../scene/stage.ts'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import { isHomeContent } from '../tabs/tab_state.ts'
import {
  activeTabIdProvider,
  startPageArrivalProvider,
  type WorkspaceWindow,
} from '../workspace/workspace.ts'
import styles from './DesktopToolbar.module.css'
import { MainMenuCount } from './menus/MainMenuCount.tsx'
import { MainMenuKey } from './menus/MainMenuKey.tsx'
import { mainMenuProvider } from './menus/main_menu.ts'
import { PageMenuButton } from './menus/PageMenuButton.tsx'
import { HistoryMenu } from './navigation/HistoryMenu.tsx'
import { useBackButton } from './navigation/use_back_button.ts'
import { setSideBarWidth, setToolbarHeight, titleBarHeightProvider, windowSizeProvider } from './page_area.ts'
import { shareActivePage } from './sharing/share_page.tsx'
import { SideBar } from './side_bar/SideBar.tsx'
import { isSideBarOpenProvider } from './side_bar/side_bar_open.ts'
import { TabStrip } from './tab_tiles/TabStrip.tsx'
import { toolbarButtons } from './toolbar_buttons.ts'

interface DesktopToolbarProps {
  readonly window: WorkspaceWindow
  readonly tabId: string
}

const toolbarHeights = { alone: 52, withStrip: 82 } as const

/** The desktop's bars above the page and, when wanted, beside it. */
export function DesktopToolbar({ window, tabId }: DesktopToolbarProps) {
  const { width } = useAtomValue(windowSizeProvider)
  const isSideBarOpen = useAtomValue(isSideBarOpenProvider)
  const sideBarWidth = Math.min(300, 0.6 * width)
  const left = isSideBarOpen ? sideBarWidth : 0
  const isStripAbove = useAtomValue(titleBarHeightProvider) > 0
  const hasStrip = isStripAbove || window.tabIds.length >= 2
  const height = toolbarHeights[hasStrip && !isStripAbove ? 'withStrip' : 'alone']
  const stripMotion = useFlagMotion(hasStrip, { durationMs: 280 })
  const isStripSeen = useWhile(stripMotion, (value) => value > 0) || hasStrip
  // The page takes its new place at once; only the bars move there.
  useLayoutEffect(() => setToolbarHeight(height), [height])
  useLayoutEffect(() => setSideBarWidth(left), [left])
  const fade = useMotionStyle([stage.progress], (progress) => ({ opacity: Math.max(1 - progress * 3, 0) }))
  return (
    <div ref={fade} className={styles.bars}>
      <div className={styles.toolbar} style={{ left, height }} data-testid="browser-desktop-toolbar">
        <div className={styles.background} data-testid="browser-desktop-chrome-background" />
        <Controls window={window} tabId={tabId} isSideBarOpen={isSideBarOpen} />
        <div className={styles.strip} data-shown={hasStrip} data-above={isStripAbove} inert={!hasStrip}>
          {isStripSeen && <TabStrip key={window.id} window={window} />}
        </div>
      </div>
      <SideBar isOpen={isSideBarOpen} width={sideBarWidth} onHide={toggleSideBar} />
    </div>
  )
}

function toggleSideBar(): void {
  store.set(isSideBarOpenProvider, !store.get(isSideBarOpenProvider))
}

function Controls({
  window,
  tabId,
  isSideBarOpen,
}: DesktopToolbarProps & { readonly isSideBarOpen: boolean }) {
  const texts = useTexts().browser
  const state = useAtomValue(browserTabProvider(tabId))
  const { share } = useAtomValue(presentationProvider)
  const navigation = findTab(tabId)?.navigation
  const goBack = useBackButton(tabId)
  // Whoever comes to the start page begins to type, unless they have gone on meanwhile.
  const arrive = useEffectEvent(() => {
    const isInFront = tabId === store.get(activeTabIdProvider)
    if (isInFront && isHomeContent(state)) addressEditor.placeCaretAtEnd()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each tab that comes to the front
  useEffect(() => arrive(), [tabId])
  useEffect(() => store.sub(startPageArrivalProvider, typeAhead), [])
  return (
    <div className={styles.controls}>
      <div className={styles.group}>
        {window.settings.incognito && (
          <span
            className={styles.badge}
            role="img"
            aria-label={currentTranslations().browser.tabOverview.incognito}
          >
            <EyeOff size={18} aria-hidden />
          </span>
        )}
        {!isSideBarOpen && (
          <ToolbarButton
            icon={PanelLeft}
            label={pair('显示侧栏', 'Show sidebar')}
            data-testid="browser-desktop-sidebar-toggle"
            onTap={toggleSideBar}
          />
        )}
        <MoreButton />
        <div className={styles.pill}>
          <HistoryMenu tabId={tabId} direction={-1}>
            <ToolbarButton
              icon={ChevronLeft}
              label={texts.navigationControls.back}
              data-testid="back"
              onTap={goBack}
            />
          </HistoryMenu>
          <span className={styles.separator} />
          <HistoryMenu tabId={tabId} direction={1}>
            <ToolbarButton
              icon={ChevronRight}
              label={texts.navigationControls.forward}
              data-testid="forward"
              onTap={navigation?.canGo(1) ? () => navigation.go(1) : undefined}
            />
          </HistoryMenu>
        </div>
      </div>
      <DesktopAddressField leading={<PageMenuButton />} />
      <div className={styles.group}>
        {toolbarButtons.entries().map(([id, Buttons]) => (
          <Buttons key={id} />
        ))}
        <ToolbarButton
          icon={Share}
          label={texts.menu.share}
          data-testid="browser-desktop-share"
          onTap={share ? () => void shareActivePage() : undefined}
        />
        <ToolbarButton
          icon={Plus}
          label={texts.desktopChrome.newTab}
          data-testid="new-tab"
          onTap={() => void openNewTab(window.id)}
        />
      </div>
    </div>
  )
}

/** What is typed right after the key for a new tab is no text for the old page. */
function typeAhead(): void {
  const arrival = store.get(startPageArrivalProvider)
  if (arrival) void addressEditor.typeAhead(arrival)
}

/** Opens the menu of the whole browser. */
function MoreButton() {
  const label = currentTranslations().app.more
  return (
    <GlassMenuButton
      contentProvider={mainMenuProvider}
      buttonAnchor="bottomLeft"
      triggerBuilder={(open) => (
        <>
          <button
            type="button"
            className={styles.more}
            aria-label={label}
            title={label}
            data-testid="browser-desktop-menu"
            // Half an address in the field beside it is still there afterwards.
            onMouseDown={(event) => addressEditor.isEditing && event.preventDefault()}
            onClick={open}
          >
            <ChevronDown size={12} strokeWidth={2.5} aria-hidden />
            <MainMenuCount />
          </button>
          <MainMenuKey open={open} />
        </>
      )}
    />
  )
}

interface ToolbarButtonProps {
  readonly icon: LucideIcon
  readonly label: string
  /** A button without it is disabled. */
  readonly onTap?: (() => void) | undefined
  readonly 'data-testid': string
}

function ToolbarButton({ icon: Icon, label, ...rest }: ToolbarButtonProps) {
  return (
    <HoverTip text={label}>
      <PressableBox
        {...rest}
        className={styles.button}
        isDisabled={!rest.onTap}
        borderRadius={16}
        aria-label={label}
      >
        <Icon aria-hidden size={17} />
      </PressableBox>
    </HoverTip>
  )
}
