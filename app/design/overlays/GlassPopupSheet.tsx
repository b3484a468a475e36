import { X } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { useDialog } from 'react-aria/useDialog'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { GlassActionButton } from '../buttons/GlassActionButton.tsx'
import { useAnimatedValue, useMotionStyle } from '../motion/motion.ts'
import styles from './GlassPopupSheet.module.css'
import { gestureBlockers } from './gesture_blockers.ts'
import { useBackHandler, useGlassModal } from './glass_modal_scope.ts'
import { type GlassModalDismissReason, type OverlayRequest, showGlassModal } from './overlay_stack.ts'
import { DismissSheet } from './sheet_scope.ts'
import { sheetShape } from './sheet_shape.ts'
import { useSheetDrag } from './use_sheet_drag.ts'

interface GlassPopupSheetProps {
  readonly title?: string | undefined
  /** What a screen reader calls a sheet without a title. */
  readonly label?: string | undefined
  /** Shows the header with its close button even without a title. */
  readonly showCloseButton?: boolean
  readonly closeButtonKey?: string
  /** Content that scrolls by itself says `false`. */
  readonly scrollable?: boolean
  readonly dragToDismiss?: boolean
  /** What a page brings unasked comes under presses that are meant for the page: `false` keeps it there. */
  readonly pressOutsideToDismiss?: boolean
  /** Painted over the card's colour. */
  readonly backgroundGradient?: string | undefined
  /** Leaves the screen behind it as it is, for somebody who watches there what the sheet changes. */
  readonly dimsBehind?: boolean
  /** What is typed in it is there again when it is opened the next time. */
  readonly keepsText?: boolean
  readonly children: ReactNode
}

/**
 * The card that rises from the bottom edge and can be dragged away. It belongs into a `fullScreen` overlay:
 * `showGlassSheet` opens both.
 */
export function GlassPopupSheet({
  title,
  label = title ?? pair('面板', 'Panel'),
  showCloseButton = false,
  closeButtonKey = 'vexlan-glass-popup-sheet-close',
  scrollable = true,
  dragToDismiss = true,
  pressOutsideToDismiss = true,
  backgroundGradient,
  dimsBehind = true,
  keepsText = false,
  children,
}: GlassPopupSheetProps) {
  const modal = useGlassModal()
  const position = useAnimatedValue(0, { lowerBound: -0.5, upperBound: 2 })
  const card = useRef<HTMLDivElement>(null)
  const closing = useRef<Promise<void>>(undefined)
  const { dialogProps } = useDialog({ 'aria-label': label }, card)
  const barrierStyle = useMotionStyle([position], (open) => ({ opacity: Math.min(Math.max(open, 0), 1) }))
  const moverStyle = useMotionStyle([position], sheetShape)

  useEffect(() => {
    position.set(0.1)
    gestureBlockers.blockDuring(position.springTo(1, { bounce: 0.2, durationMs: 600 }))
  }, [position])

  const dismiss = (result?: unknown, reason?: GlassModalDismissReason): Promise<void> => {
    closing.current ??= leave(result, reason)
    return closing.current
  }
  async function leave(result: unknown, reason?: GlassModalDismissReason): Promise<void> {
    const end = modal.leave(result, reason)
    const movement = position.springTo(0, { bounce: 0, durationMs: 400, velocity: -2 })
    gestureBlockers.blockDuring(movement)
    // Nothing can catch it now, so an early end means that the sheet was taken away: its caller still gets the result.
    await movement
    end()
  }
  useBackHandler(() => void dismiss(undefined, 'user'))
  useSheetDrag({
    position,
    card,
    isEnabled: () => dragToDismiss && !closing.current,
    onDraggedAway: () => modal.close(),
  })

  const closeButton = (title || showCloseButton) && (
    <GlassActionButton
      icon={X}
      iconSize={16}
      contentColour="var(--secondary-foreground)"
      width={32}
      height={32}
      cornerRadius={16}
      className={styles.close}
      aria-label={currentTranslations().app.close}
      data-testid={closeButtonKey}
      onPressed={() => void dismiss()}
    />
  )
  const handle = <div className={styles.handle} data-testid="vexlan-glass-popup-sheet-drag-handle" />
  return (
    <div className={styles.scene}>
      <div
        ref={barrierStyle}
        aria-hidden
        className={styles.barrier}
        data-clear={!dimsBehind || undefined}
        onClick={() => pressOutsideToDismiss && void dismiss()}
      />
      <div ref={moverStyle} className={styles.mover}>
        <div
          {...dialogProps}
          ref={card}
          className={styles.card}
          style={{ backgroundImage: backgroundGradient }}
          onInput={({ target }) => !keepsText && isText(target) && modal.holdKeys()}
        >
          <header className={styles.header} data-has={title ? 'title' : closeButton ? 'button' : undefined}>
            {closeButton}
            {(title || !closeButton) && handle}
            {title && <h2>{title}</h2>}
          </header>
          <DismissSheet value={dismiss}>
            <div className={styles.content} data-scrolls={scrollable || undefined}>
              {scrollable ? <div className={styles.scrolled}>{children}</div> : children}
            </div>
          </DismissSheet>
        </div>
      </div>
    </div>
  )
}

function isText(field: EventTarget): boolean {
  return field instanceof HTMLElement && field.matches('textarea, input:is([type="text"], :not([type]))')
}

/** How an overlay looks that holds a sheet. */
export const sheetLook = {
  presentation: 'fullScreen',
  barrierColour: 'transparent',
} as const

/**
 * Opens a sheet and resolves with what `useDismissEnclosingSheet` closed it with, once it has gone. It is described
 * by a function, so that its texts follow the language while it is open.
 */
export function showGlassSheet<Result = void>(
  describe: () => GlassPopupSheetProps,
  options: Pick<OverlayRequest<Result>, 'id' | 'holdsKeys'> = {},
): Promise<Result | undefined> {
  return showGlassModal<Result>(() => <GlassPopupSheet {...describe()} />, {
    ...sheetLook,
    ...options,
  })
}
