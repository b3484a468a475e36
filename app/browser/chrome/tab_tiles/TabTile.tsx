import { useAtomValue } from 'jotai'
import { X } from 'lucide-react'
import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { showGlassContextMenu } from '../../../design/menus/show_glass_context_menu.ts'
import { isAskedByFinger } from '../../../design/press/by_finger.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { siteNamesProvider, tabAddressBarText } from '../../omnibox/omnibox.ts'
import { tabMenuEntries } from '../../overview/cards/tab_menu.ts'
import { SoundButton } from '../../pages/sound/SoundButton.tsx'
import { openTab } from '../../scene/scene.ts'
import { browserTabProvider } from '../../tabs/open_tabs.ts'
import { TabIcon } from '../../tabs/TabIcon.tsx'
import { titleText } from '../../tabs/tab_state.ts'
import { closeTab, sayFailure } from '../../workspace/workspace.ts'
import { showBesideFront } from './show_beside_front.ts'
import { TabPreviewCard } from './TabPreviewCard.tsx'
import styles from './TabTile.module.css'
import { useTabPreview } from './use_tab_preview.ts'

/** So much later than its key a new tab is drawn for the first time. Its motion counts from the key. */
const untilFirstFrameMs = 30

interface TabTileProps {
  readonly tabId: string
  readonly isActive: boolean
  readonly layout: 'strip' | 'sideBar'
  /** Grows into its place. */
  readonly isNew?: boolean
  /** It has closed, and its place stays free for now. */
  readonly isMissing?: boolean
  /** The person closes it here. */
  readonly onClosing?: () => void
  /** On a tab that has closed: called once it has given its place back. */
  readonly onGone?: (() => void) | undefined
  readonly 'data-testid': string | undefined
}

/** One tab by its icon and name; a mouse that rests on it sees what is in it. */
export function TabTile({
  tabId,
  isActive,
  layout,
  isNew,
  isMissing = false,
  onClosing,
  onGone,
  ...rest
}: TabTileProps) {
  const texts = useTexts().browser
  const state = useAtomValue(browserTabProvider(tabId))
  useAtomValue(siteNamesProvider)
  const label = titleText(state) || tabAddressBarText(tabId) || texts.homeTitle
  const tile = useRef<HTMLDivElement>(null)
  const isArriving = useRef(isNew && layout === 'strip')
  const { preview, ...pointer } = useTabPreview(tile, isActive)
  const isLeaving = onGone !== undefined
  useLayoutEffect(() => {
    const animations = tile.current?.getAnimations() ?? []
    if (isArriving.current) beginAtOnce(animations, untilFirstFrameMs)
    else if (isLeaving) beginAtOnce(animations)
  }, [isLeaving])
  // Nobody sees it again when its place goes.
  const [wasMissing, setWasMissing] = useState(isMissing)
  if (isMissing && !wasMissing) setWasMissing(true)
  useEffect(() => {
    const element = tile.current
    if (isActive) isArriving.current = false
    if (!element || !(isActive || isArriving.current)) return
    // A new one is still growing into its place, and a window may get narrower.
    const sizes = new ResizeObserver(() =>
      isActive ? element.scrollIntoView({ block: 'nearest', inline: 'nearest' }) : showBesideFront(element),
    )
    sizes.observe(element)
    if (isActive && element.parentElement) sizes.observe(element.parentElement)
    const settle = () => {
      if (!isActive) sizes.disconnect()
    }
    element.addEventListener('animationend', settle, { once: true })
    return () => sizes.disconnect()
  }, [isActive])
  const close = () => {
    onClosing?.()
    void sayFailure(closeTab(tabId))
  }
  const open = () => void sayFailure(openTab(tabId))
  /** A finger sees the cross only in the tab in front. */
  const pressCross = ({ nativeEvent }: MouseEvent<HTMLButtonElement, PointerEvent>) =>
    nativeEvent.pointerType === 'touch' && !isActive ? open() : close()
  /** The same that its card has. */
  const openMenu = (event: MouseEvent<HTMLButtonElement, PointerEvent>) => {
    event.preventDefault()
    const { clientX, clientY, pointerType } = event.nativeEvent
    if (isAskedByFinger()) return
    // The keyboard means the whole tile, a mouse the place where it is.
    const anchor =
      pointerType === 'mouse' ? new DOMRect(clientX, clientY) : event.currentTarget.getBoundingClientRect()
    showGlassContextMenu({ anchor, pressX: clientX, entries: tabMenuEntries(tabId, { close }) })
  }
  return (
    <div
      {...rest}
      {...pointer}
      ref={tile}
      className={styles.tile}
      data-layout={layout}
      data-active={isActive}
      data-new={isNew || undefined}
      data-leaving={isLeaving || undefined}
      data-missing={wasMissing || undefined}
      inert={wasMissing || isLeaving}
      onAuxClick={({ button }) => button === 1 && close()}
      onAnimationEnd={({ target, currentTarget }) => target === currentTarget && onGone?.()}
    >
      <button
        type="button"
        className={styles.open}
        aria-current={isActive}
        onClick={open}
        onContextMenu={openMenu}
      >
        <span className={styles.name}>
          <span className={styles.icon} data-loading={state.isLoading || undefined}>
            <TabIcon state={state} size={16} />
          </span>
          <span className={styles.label}>{label}</span>
        </span>
      </button>
      <SoundButton state={state} className={styles.sound} size={layout === 'strip' ? 13 : 16} />
      <button
        type="button"
        className={styles.close}
        aria-label={`${texts.desktopChrome.closeTab}: ${label}`}
        onClick={pressCross}
      >
        <X size={12} aria-hidden />
      </button>
      {preview && <TabPreviewCard state={state} label={label} below={preview} />}
    </div>
  )
}

/** Else they wait until whatever else begins to move with them has been drawn once, which takes some frames. */
function beginAtOnce(animations: readonly Animation[], headStartMs = 0): void {
  const { currentTime } = document.timeline
  for (const animation of animations) animation.startTime ??= Number(currentTime) - headStartMs
}
