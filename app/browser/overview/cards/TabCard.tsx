import { useAtomValue } from 'jotai'
import { type CSSProperties, memo, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { Rect } from '../../../design/controls/chip_rects.ts'
import { GlassContextMenuTrigger } from '../../../design/menus/GlassContextMenuTrigger.tsx'
import { useMotionStyle } from '../../../design/motion/motion.ts'
import { ShadowCard } from '../../../design/pieces/cards.tsx'
import { followDrag } from '../../../design/press/follow_drag.ts'
import { appLocaleProvider } from '../../../l10n/l10n.ts'
import { SoundButton } from '../../pages/sound/SoundButton.tsx'
import { movePageOnCard, openTab, stagedTabIdsProvider } from '../../scene/scene.ts'
import { browserTabProvider } from '../../tabs/open_tabs.ts'
import { holdsChanges } from '../../workspace/workspace.ts'
import { cardMarks } from '../card_marks.ts'
import { closingTabsProvider, markDismissed, registerCard } from '../closing_tabs.ts'
import { closeCard, closeThrownCard } from '../overview_commands.ts'
import { TabPicture } from '../pictures/TabPicture.tsx'
import { CloseButton } from './CloseButton.tsx'

import { CardMotion } from './card_motion.ts'
import { forgetNewTab, isNewTab } from './new_tabs.ts'
import styles from './TabCard.module.css'
import { TabTitle, tabTitle } from './TabTitle.tsx'
import { tabMenuEntries } from './tab_menu.ts'

interface TabCardProps {
  readonly tabId: string
  readonly place: Rect
  /** Where it stood before the others moved. */
  readonly from: Rect | undefined
  readonly isActive: boolean
  /** The one that the Tab key leads to. */
  readonly isFocusable: boolean
  readonly onFocused: (tabId: string) => void
}

/** One tab in the overview: a press opens it, a finger that throws it to the side closes it. */
export const TabCard = memo(function TabCard({
  tabId,
  place,
  from,
  isActive,
  isFocusable,
  onFocused,
}: TabCardProps) {
  // Pages of our own are named in it.
  useAtomValue(appLocaleProvider)
  const state = useAtomValue(browserTabProvider(tabId))
  const isCovered = useAtomValue(stagedTabIdsProvider).includes(tabId)
  const isClosing = useAtomValue(closingTabsProvider).has(tabId)
  const box = useRef<HTMLLIElement>(null)
  const card = useRef<HTMLDivElement>(null)
  const isPressLost = useRef(false)
  /** Whether the card stays, for its page has something unsaved. */
  const isHeld = useRef(false)

  const close = () => void closeCard(tabId)
  const [motion] = useState(
    () =>
      new CardMotion(
        {
          measure: () => {
            const { left = 24, width = 1 } = box.current?.getBoundingClientRect() ?? {}
            return { left, width: Math.max(width, 1), windowWidth: innerWidth }
          },
          canLeave: () => !isHeld.current,
          onHeldBack: close,
          onThrown: () => markDismissed(tabId),
          onGone: () => void closeThrownCard(tabId),
          onMoving: (isMoving) => box.current?.toggleAttribute('data-raised', isMoving),
        },
        { isNew: isNewTab(tabId) },
      ),
  )
  const style = useMotionStyle(motion.sources, () => {
    const { offset, scale, opacity } = motion.look
    return { translate: `${offset}px`, scale, opacity }
  })
  useEffect(() => {
    if (!isCovered) return
    const follow = () => movePageOnCard(tabId, motion.look)
    const ends = motion.sources.map((source) => source.subscribe(follow))
    return () => {
      for (const end of ends) end()
    }
  }, [isCovered, tabId, motion])
  useEffect(() => {
    motion.arrive()
    forgetNewTab(tabId)
    return () => motion.stop()
  }, [tabId, motion])
  useEffect(() => registerCard(tabId, motion), [tabId, motion])

  const drag = useEffectEvent(() => ({
    // With a mouse people drag a card to move it, and would lose what its page holds; for closing they have the button.
    canStart: ({ pointerType }: PointerEvent) => pointerType !== 'mouse' && motion.canMove && !isClosing,
    start() {
      motion.startDrag()
      isHeld.current = false
      void holdsChanges(tabId).then((isAnswered) => {
        isHeld.current = isAnswered
      })
    },
    moveBy: (pixels: number) => motion.dragBy(pixels),
    end: (pixelsPerSecond: number, isSlanting: boolean) =>
      isSlanting ? motion.cancel() : motion.release(pixelsPerSecond),
    cancel: () => motion.cancel(),
  }))
  useEffect(() => followDrag(card.current as HTMLElement, 'x', () => drag(), { leavesSlanting: true }), [])

  const position = {
    width: place.width,
    height: place.height,
    '--place': `${place.left}px ${place.top}px`,
    ...(from && { '--from': `${from.left}px ${from.top}px` }),
  } as CSSProperties
  return (
    <li ref={box} className={styles.place} style={position} data-testid={`browser-tab-positioned-${tabId}`}>
      <GlassContextMenuTrigger
        ref={card}
        className={styles.card}
        entries={() => tabMenuEntries(tabId, { close })}
        inert={isClosing}
        data-covered={isCovered || undefined}
        data-testid={`browser-tab-card-${tabId}`}
        onFocus={() => onFocused(tabId)}
        onPointerDownCapture={() => {
          isPressLost.current = false
        }}
        onPointerCancel={() => {
          // A menu has taken it, or the grid scrolls.
          isPressLost.current = true
        }}
      >
        <div ref={style} className={styles.moving} data-testid={`browser-tab-card-transform-${tabId}`}>
          <button
            type="button"
            className={styles.open}
            aria-current={isActive}
            aria-label={tabTitle(state)}
            tabIndex={isFocusable ? 0 : -1}
            onClick={() => {
              if (!isPressLost.current) void openTab(tabId)
            }}
          >
            <ShadowCard className={styles.picture ?? ''}>
              <TabPicture tabId={tabId} width={place.width} height={place.height - 28} />
            </ShadowCard>
            <TabTitle state={state} />
          </button>
          <SoundButton state={state} className={styles.sound} size={15} />
          {!isCovered && <CloseButton tabId={tabId} onPressed={close} />}
          <div className={styles.marks}>
            {cardMarks.entries().map(([id, Mark]) => (
              <Mark key={id} tabId={tabId} />
            ))}
          </div>
        </div>
      </GlassContextMenuTrigger>
    </li>
  )
})
