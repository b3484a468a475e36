import { type ComponentProps, type TouchEvent, type UIEvent, useRef } from 'react'
import type { ScrollCollapseController } from './scroll_collapse.ts'

interface ScrollCollapseListenerProps extends ComponentProps<'div'> {
  readonly controller: ScrollCollapseController
}

/**
 * Around content that scrolls: tells the controller how far a finger has moved it. It reads that from the content, as
 * the browser reports the finger itself only now and then while it scrolls.
 */
export function ScrollCollapseListener({ controller, ...rest }: ScrollCollapseListenerProps) {
  const scrolled = useRef<Element>(undefined)

  const put = ({ target, currentTarget, touches, timeStamp }: TouchEvent) => {
    if (touches.length > 1) return
    scrolled.current = findScrolled(target as Element, currentTarget)
    if (scrolled.current) controller.begin(-scrolled.current.scrollTop, timeStamp)
    else controller.expand()
  }
  const move = ({ target, timeStamp }: UIEvent) => {
    if (target === scrolled.current) controller.update(-scrolled.current.scrollTop, timeStamp)
  }
  const lift = ({ touches, timeStamp }: TouchEvent) => {
    if (touches.length > 0) return
    // What still moves now is no finger.
    scrolled.current = undefined
    controller.end(timeStamp)
  }
  return (
    <div
      {...rest}
      onTouchStart={put}
      onScrollCapture={move}
      // Bars that a finger has hidden must not be lost to whoever goes on with a mouse.
      onWheel={() => controller.expand()}
      onTouchEnd={lift}
      onTouchCancel={() => {
        scrolled.current = undefined
        controller.cancel()
      }}
    />
  )
}

function findScrolled(from: Element, outermost: Element): Element | undefined {
  for (let element: Element | null = from; element; element = element.parentElement) {
    const isTooHigh = element.scrollHeight > element.clientHeight
    if (isTooHigh && /auto|scroll/.test(getComputedStyle(element).overflowY)) return element
    if (element === outermost) return undefined
  }
  return undefined
}
