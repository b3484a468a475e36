import {
  type ComponentProps,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type TouchEvent,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import { mergeProps } from 'react-aria/mergeProps'
import { useButton } from 'react-aria/useButton'
import { useFocusRing } from 'react-aria/useFocusRing'
import { useHover } from 'react-aria/useHover'
import { useObjectRef } from 'react-aria/useObjectRef'
import { playPreferenceHaptic } from '../haptics.ts'
import { isAskedByFinger } from './by_finger.ts'
import styles from './PressableBox.module.css'
import { isInField } from './pointer_target.ts'

export interface PressableBoxProps extends Omit<ComponentProps<'div'>, 'onClick' | 'role'> {
  /** Tap, click, Enter or Space. */
  readonly onTap?: (() => void) | undefined
  /** A middle click, or one with Control or Command, which open elsewhere what a tap opens here. */
  readonly onTapAside?: (() => void) | undefined
  /** Long press, right click or the keyboard's menu key. */
  readonly onLongPress?: (() => void) | undefined
  readonly borderRadius?: number | string | undefined
  /** How far a finger may drift, in pixels, and still tap. */
  readonly touchSlop?: number | undefined
  /** A box without callbacks is disabled; say `false` where a surrounding trigger brings the callback. */
  readonly isDisabled?: boolean | undefined
  /** Leaves the focus where it is, such as in the text field that a toolbar belongs to. */
  readonly preventFocusOnPress?: boolean | undefined
}

interface PressUnderWay {
  readonly x: number
  readonly y: number
  /** Where the box lay, to tell whether the page has scrolled since. */
  readonly place: string
  hasDrifted: boolean
  isHeld: boolean
  /** The browser took the finger's movement for a scroll. */
  isTakenOver: boolean
  longPress?: ReturnType<typeof setTimeout>
}

const noPress = { x: 0, y: 0, place: '', hasDrifted: false, isHeld: false, isTakenOver: false }
const longPressMs = 500

/**
 * The region under tappable rows, tiles and icons. Styles may follow its states: `data-hovered`, `data-pressed`,
 * `data-focus-visible`, `aria-disabled`.
 */
export function PressableBox({
  onTap,
  onTapAside,
  onLongPress,
  borderRadius,
  touchSlop = 18,
  isDisabled = !onTap && !onLongPress,
  preventFocusOnPress,
  ref,
  className = '',
  style,
  ...rest
}: PressableBoxProps) {
  const box = useObjectRef(ref)
  // A copy: a mouse that only passes over one box would count as a drifting finger in all others.
  const press = useRef<PressUnderWay>({ ...noPress })
  useEffect(() => () => clearTimeout(press.current.longPress), [])
  // The engine takes the keyboard from it without a word, and its ring would stay.
  useLayoutEffect(() => {
    if (isDisabled && box.current === document.activeElement) box.current?.blur()
  }, [isDisabled, box])

  const hold = () => {
    clearTimeout(press.current.longPress)
    if (press.current.isHeld) return
    press.current.isHeld = true
    playPreferenceHaptic()
    onLongPress?.()
  }
  const { buttonProps, isPressed } = useButton(
    {
      elementType: 'div',
      isDisabled,
      ...(preventFocusOnPress && { preventFocusOnPress }),
      onPressStart({ pointerType }) {
        press.current.isHeld = false
        if (!onLongPress || pointerType === 'keyboard' || pointerType === 'virtual') return
        press.current.longPress = setTimeout(hold, longPressMs)
      },
      onPressEnd: () => clearTimeout(press.current.longPress),
      onPress({ pointerType, ctrlKey, metaKey }) {
        const isTap = pointerType !== 'touch' || !press.current.hasDrifted
        if (!isTap || press.current.isHeld) return
        if (onTapAside && (ctrlKey || metaKey)) onTapAside()
        else onTap?.()
      },
    },
    box,
  )
  const { isFocusVisible, focusProps } = useFocusRing()
  const { onBlur } = focusProps
  // React is deaf while it changes the page, and a box that can't be pressed any more loses the keyboard right then.
  useLayoutEffect(() => {
    const { current: element } = box
    const leave = (event: globalThis.FocusEvent) => onBlur?.(event as unknown as FocusEvent<HTMLDivElement>)
    element?.addEventListener('focusout', leave)
    return () => element?.removeEventListener('focusout', leave)
  }, [box, onBlur])
  const { isHovered, hoverProps } = useHover({ isDisabled })
  const { onKeyDown, onPointerDown, ...otherButtonProps } = buttonProps

  const gestures = {
    onPointerDown(event: PointerEvent<HTMLDivElement>) {
      if (isInField(event.target)) return
      press.current = { ...noPress, x: event.clientX, y: event.clientY, place: placeOf(event.currentTarget) }
      onPointerDown?.(event)
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      if (Math.hypot(clientX - press.current.x, clientY - press.current.y) <= touchSlop) return
      press.current.hasDrifted = true
      clearTimeout(press.current.longPress)
    },
    onPointerCancel() {
      press.current.isTakenOver = true
    },
    // The browser's own slop is narrower than most of ours. Where there was nothing to scroll, it is still a tap.
    onTouchEnd(event: TouchEvent<HTMLDivElement>) {
      const { x, y, place, isTakenOver, isHeld } = press.current
      const touch = event.changedTouches[0]
      if (!isTakenOver || isHeld || isDisabled || !touch) return
      event.stopPropagation()
      const hasScrolled = placeOf(event.currentTarget) !== place
      if (!hasScrolled && Math.hypot(touch.clientX - x, touch.clientY - y) <= touchSlop) onTap?.()
    },
    // A key typed into something inside this box is not meant for it.
    onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
      if (event.target === event.currentTarget) onKeyDown?.(event)
    },
    // Otherwise the engine begins to scroll with the mouse.
    onMouseDown(event: MouseEvent) {
      if (onTapAside && event.button === 1) event.preventDefault()
    },
    onAuxClick({ button }: MouseEvent) {
      if (button === 1) onTapAside?.()
    },
    onContextMenu(event: MouseEvent) {
      if (!onLongPress || isDisabled) return
      event.preventDefault()
      event.stopPropagation()
      // A finger held down brings this event too, before or after the time of a long press.
      if (isAskedByFinger()) hold()
      else onLongPress()
    },
  }

  return (
    <div
      {...mergeProps(otherButtonProps, focusProps, hoverProps, gestures, rest)}
      ref={box}
      className={`${styles.box} ${className}`}
      style={{ borderRadius, ...style }}
      data-pressed={isPressed || undefined}
      data-hovered={isHovered || undefined}
      data-focus-visible={isFocusVisible || undefined}
    />
  )
}

/** Its centre, which stays where it is while the box shrinks under the finger. */
function placeOf(box: Element): string {
  const { left, width, top, height } = box.getBoundingClientRect()
  return `${Math.round(left + width / 2)} ${Math.round(top + height / 2)}`
}
