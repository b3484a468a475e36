import { useAtomValue } from 'jotai'
import { MessageSquareText } from 'lucide-react'
import { type CSSProperties, type PointerEvent, useEffect, useRef, useState } from 'react'
import { bottomBar } from '../../../browser/chrome/bottom_bar_controller.ts'
import { pageAreaProvider, windowSizeProvider } from '../../../browser/chrome/page_area.ts'
import { useMotionStyle } from '../../../design/motion/motion.ts'
import { CountBadge } from '../../../design/pieces/CountBadge.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { pushPage } from '../../../design/routes/pages.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { FeedbackCentrePage } from '../centre/FeedbackCentrePage.tsx'
import { feedbackUnreadCountProvider } from '../unread_replies.ts'
import { clampCentre, type Point, placeOfButton, restingCentre } from './button_place.ts'
import styles from './FeedbackFloatingButton.module.css'
import { feedbackButtonProvider } from './feedback_button.ts'

/** Further than this, a finger means to move it. */
const dragAfter = 6
const collapseAfterMs = 320

/** Floats at an edge of the workspace, wherever the person has put it, and opens the feedback. */
export function FeedbackFloatingButton() {
  return useAtomValue(feedbackButtonProvider) && <Button />
}

/** For as long as the browser runs. */
const dock: { isLeft: boolean; centre: number | undefined } = { isLeft: false, centre: undefined }

function Button() {
  const unread = useAtomValue(feedbackUnreadCountProvider)
  const label = useTexts().settings.feedback.ballLabel
  const window = useAtomValue(windowSizeProvider)
  const page = useAtomValue(pageAreaProvider)
  const [finger, setFinger] = useState<Point>()
  const [isExpanded, setIsExpanded] = useState(false)
  const pressed = useRef<Point>(undefined)
  const collapse = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(collapse.current), [])
  const fading = useMotionStyle([bottomBar.progress], (progress) => ({ opacity: 1 - 0.65 * progress }))
  if (window.width <= 0 || window.height <= 0) return null

  const area = { ...window, top: page.top, bottom: 0 }
  const reserved = window.height - page.top - page.height
  const centre = dock.centre === undefined ? restingCentre(area, reserved) : clampCentre(dock.centre, area)
  const { x, y } = placeOfButton(area, centre, dock.isLeft, finger)

  const expand = (isWanted: boolean) => {
    clearTimeout(collapse.current)
    setIsExpanded(isWanted)
  }
  const move = ({ clientX, clientY, currentTarget, pointerId }: PointerEvent) => {
    const from = pressed.current
    if (!from) return
    if (!finger && Math.hypot(clientX - from.x, clientY - from.y) < dragAfter) return
    if (!finger) {
      // Pages below would take a mouse from it.
      currentTarget.setPointerCapture(pointerId)
      expand(true)
    }
    setFinger({ x: clientX, y: clientY })
  }
  const letGo = () => {
    pressed.current = undefined
    if (!finger) return
    dock.isLeft = finger.x < window.width / 2
    dock.centre = clampCentre(finger.y, area)
    setFinger(undefined)
    collapse.current = setTimeout(() => setIsExpanded(false), collapseAfterMs)
  }
  const cancel = () => {
    pressed.current = undefined
    setFinger(undefined)
    expand(false)
  }
  return (
    <div
      ref={fading}
      className={styles.box}
      style={{ '--x': `${x}px`, '--y': `${y}px` } as CSSProperties}
      data-dock={finger ? 'none' : dock.isLeft ? 'left' : 'right'}
      data-expanded={isExpanded || undefined}
    >
      <PressableBox
        className={styles.pill}
        preventFocusOnPress
        aria-label={label}
        data-testid="browser-feedback-floating-button"
        onTap={() => finger || void openFeedbackCentre()}
        onPointerDown={({ clientX, clientY }) => {
          pressed.current = { x: clientX, y: clientY }
        }}
        onPointerMove={move}
        onPointerUp={letGo}
        onPointerCancel={cancel}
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
  return pushPage(() => <FeedbackCentrePage />)
}
