import { type ComponentProps, type KeyboardEvent, type MouseEvent, useEffect, useRef } from 'react'
import { mergeProps } from 'react-aria/mergeProps'
import { type AriaButtonProps, useButton } from 'react-aria/useButton'
import { useFocusRing } from 'react-aria/useFocusRing'
import { useHover } from 'react-aria/useHover'
import { useObjectRef } from 'react-aria/useObjectRef'
import styles from './PressableBox.module.css'

export interface PressableBoxProps extends Omit<ComponentProps<'div'>, 'onClick' | 'role'> {
  /** Tap, click, Enter or Space. */
  readonly onTap?: (() => void) | undefined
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

type Press = Parameters<NonNullable<AriaButtonProps['onPress']>>[0]

const longPressMs = 500

/**
 * The region under tappable rows, tiles and icons. Styles may follow its states: `data-hovered`, `data-pressed`,
 * `data-focus-visible`, `aria-disabled`.
 */
export function PressableBox({
  onTap,
  onLongPress,
  borderRadius = 0,
  touchSlop = 18,
  isDisabled = !onTap && !onLongPress,
  preventFocusOnPress,
  ref,
  className = '',
  style,
  ...rest
}: PressableBoxProps) {
  const box = useObjectRef(ref)
  const longPress = useRef<{ timer?: ReturnType<typeof setTimeout> | undefined; done: boolean }>({
    done: false,
  })
  const start = useRef({ x: 0, y: 0 })
  useEffect(() => () => clearTimeout(longPress.current.timer), [])

  const isDrifting = (press: { pointerType: string; x: number; y: number }) =>
    press.pointerType === 'touch' &&
    Math.hypot(press.x - start.current.x, press.y - start.current.y) > touchSlop

  const { buttonProps, isPressed } = useButton(
    {
      elementType: 'div',
      isDisabled,
      ...(preventFocusOnPress && { preventFocusOnPress }),
      onPressStart(press: Press) {
        start.current = { x: press.x, y: press.y }
        longPress.current.done = false
        clearTimeout(longPress.current.timer)
        if (!onLongPress || (press.pointerType !== 'touch' && press.pointerType !== 'mouse')) return
        longPress.current.timer = setTimeout(() => {
          longPress.current.done = true
          onLongPress()
        }, longPressMs)
      },
      onPressEnd: () => clearTimeout(longPress.current.timer),
      onPress(press: Press) {
        if (!longPress.current.done && !isDrifting(press)) onTap?.()
      },
    },
    box,
  )
  const { isFocusVisible, focusProps } = useFocusRing()
  const { isHovered, hoverProps } = useHover({ isDisabled })

  // A finger held down reaches this event too, after the long press above.
  const openWithoutFinger = (event: MouseEvent) => {
    if (!onLongPress || isDisabled) return
    event.preventDefault()
    event.stopPropagation()
    clearTimeout(longPress.current.timer)
    if ((event.nativeEvent as PointerEvent).pointerType !== 'touch') onLongPress()
  }

  // A key typed into something inside this box is not meant for it.
  const { onKeyDown, ...pointerProps } = buttonProps
  const pressByKey = (event: KeyboardEvent<HTMLDivElement>) => {
    if (event.target === event.currentTarget) onKeyDown?.(event)
  }

  return (
    <div
      {...mergeProps(
        pointerProps,
        focusProps,
        hoverProps,
        { onKeyDown: pressByKey, onContextMenu: openWithoutFinger },
        rest,
      )}
      ref={box}
      className={`${styles.box} ${className}`}
      style={{ borderRadius, ...style }}
      data-pressed={isPressed || undefined}
      data-hovered={isHovered || undefined}
      data-focus-visible={isFocusVisible || undefined}
    />
  )
}
