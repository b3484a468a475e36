import { useAtomValue } from 'jotai'
import { MessageSquareText } from 'lucide-react'
import { type CSSProperties, type PointerEvent, useEffect, useRef, useState } from 'react'
import { mergeRefs } from 'react-aria/mergeRefs'
import { bottomBar } from '../../../browser/chrome/bottom_bar_controller.ts'
import {
  leftToPageProvider,
  pageAreaProvider,
  windowSizeProvider,
} from '../../../browser/chrome/page_area.ts'
import { isCalmProvider } from '../../../browser/scene/scene_overlays.ts'
import { useMotionStyle } from '../../../design/motion/motion.ts'
import { areToastsHeldBackProvider } from '../../../design/overlays/toasts.ts'
import { CountBadge } from '../../../design/pieces/CountBadge.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { pushFramedPage } from '../../../design/routes/framed_page.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { desktopLayoutProvider } from '../../../webview/user_agent/user_agent.ts'
import { FeedbackCentrePage } from '../centre/FeedbackCentrePage.tsx'
import { feedbackUnreadCountProvider } from '../unread_replies.ts'
import { clampCentre, type Point, placeOfButton, restingCentre } from './button_place.ts'
import styles from './FeedbackFloatingButton.module.css'
import { feedbackButtonProvider } from './feedback_button.ts'
import { useFreeCentre } from './free_centre.ts'

/** Further than this, a finger means to move it. */
const dragAfter = 10
const collapseAfterMs = 320
/** The lowest row of a page: in its corner a chat has the button that sends, and a shop the one that asks. */
const lastRowOfPage = 96
/** A mouse takes hold of it at any height. */
const scrollbarOfPage = 15

/** Floats at an edge of the workspace, wherever the person has put it, and opens the feedback. */
export function FeedbackFloatingButton() {
  const isCalm = useAtomValue(isCalmProvider)
  const isPageAsking = useAtomValue(areToastsHeldBackProvider)
  return useAtomValue(feedbackButtonProvider) && !isCalm && !isPageAsking && <Button />
}

/** Where the button was put, for as long as the browser runs. */
const dock: { isLeft: boolean; centre: number | undefined } = { isLeft: false, centre: undefined }

function Button() {
  const unread = useAtomValue(feedbackUnreadCountProvider)
  const label = useTexts().settings.feedback.ballLabel
  const window = useAtomValue(windowSizeProvider)
  const page = useAtomValue(pageAreaProvider)
  const leftToPage = useAtomValue(leftToPageProvider)
  const [finger, setFinger] = useState<Point>()
  const [isExpanded, setIsExpanded] = useState(false)
  /** A tap comes only after the finger has gone. */
  const wasMoved = useRef(false)
  const collapse = useRef<ReturnType<typeof setTimeout>>(undefined)
  const letGo = useRef(() => {})
  useEffect(
    () => () => {
      clearTimeout(collapse.current)
      letGo.current()
    },
    [],
  )
  const fading = useMotionStyle([bottomBar.progress], (progress) => ({ opacity: 1 - 0.65 * progress }))
  const box = useRef<HTMLDivElement>(null)
  const isDesktop = useAtomValue(desktopLayoutProvider)
  const width = window.width - (isDesktop ? scrollbarOfPage : 0)
  const area = { ...window, width, top: page.top, bottom: 0 }
  // It stays where it is when the bar gives way: a thumb that looks for the bar's last button would open the feedback.
  const reserved = window.height - page.top - page.height + leftToPage + lastRowOfPage
  const centre = dock.centre === undefined ? restingCentre(area, reserved) : clampCentre(dock.centre, area)
  const free = useFreeCentre(box, {
    centre,
    isLeft: dock.isLeft,
    width: area.width,
    clamp: (wanted) => clampCentre(wanted, area),
  })
  if (window.width <= 0 || window.height <= 0) return null
  const { x, y } = placeOfButton(area, free ?? centre, dock.isLeft, finger)

  const expand = (isWanted: boolean) => {
    clearTimeout(collapse.current)
    setIsExpanded(isWanted)
  }
  const follow = (down: PointerEvent<HTMLElement>) => {
    wasMoved.current = false
    if (!down.isPrimary || down.button !== 0) return
    const { pointerId, currentTarget } = down
    let place: Point | undefined
    const move = ({ clientX, clientY }: globalThis.PointerEvent) => {
      if (!place) {
        if (Math.hypot(clientX - down.clientX, clientY - down.clientY) < dragAfter) return
        // The pages below would take a mouse from it.
        currentTarget.setPointerCapture(pointerId)
        wasMoved.current = true
        expand(true)
      }
      place = { x: clientX, y: clientY }
      setFinger(place)
    }
    const release = ({ type }: globalThis.PointerEvent) => {
      letGo.current()
      if (!place) return
      if (type === 'pointerup') {
        dock.isLeft = place.x < area.width / 2
        dock.centre = clampCentre(place.y, area)
      }
      setFinger(undefined)
      clearTimeout(collapse.current)
      collapse.current = setTimeout(() => setIsExpanded(false), type === 'pointerup' ? collapseAfterMs : 0)
    }
    addEventListener('pointermove', move)
    addEventListener('pointerup', release)
    addEventListener('pointercancel', release)
    letGo.current = () => {
      removeEventListener('pointermove', move)
      removeEventListener('pointerup', release)
      removeEventListener('pointercancel', release)
    }
  }
  return (
    <div
      ref={mergeRefs<HTMLDivElement>(fading, box)}
      className={styles.box}
      style={{ '--x': `${x}px`, '--y': `${y}px` } as CSSProperties}
      data-dock={finger ? 'none' : dock.isLeft ? 'left' : 'right'}
      data-beside-scrollbar={isDesktop || undefined}
      data-expanded={isExpanded || undefined}
      data-gives-way={(free === undefined && !finger) || undefined}
    >
      <PressableBox
        className={styles.pill}
        preventFocusOnPress
        aria-label={label}
        data-testid="browser-feedback-floating-button"
        onTap={() => wasMoved.current || void openFeedbackCentre()}
        onPointerDown={follow}
        onPointerEnter={({ pointerType }) => pointerType === 'mouse' && expand(true)}
        onPointerLeave={({ pointerType }) => pointerType === 'mouse' && !finger && expand(false)}
      >
        <MessageSquareText aria-hidden size={18} />
        <span className={styles.label}>
          <span>{label}</span>
        </span>
        <span className={styles.badge}>
          <CountBadge count={unread} />
        </span>
      </PressableBox>
    </div>
  )
}

export function openFeedbackCentre(): Promise<void> {
  return pushFramedPage(() => <FeedbackCentrePage />, {
    id: 'feedback-centre',
    hasRoom: () => store.get(desktopLayoutProvider),
  })
}
