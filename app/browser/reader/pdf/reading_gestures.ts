import type { HTMLAttributes, TouchEvent } from 'react'
import type { ThresholdMotionController } from '../../../design/motion/motion.ts'
import { store } from '../../../platform/store.ts'
import { desktopLayoutProvider } from '../../../webview/user_agent/user_agent.ts'
import { bottomBar } from '../../chrome/bottom_bar_controller.ts'
import type { PdfDocument } from './pdf_document.ts'

const turnDistance = 24

/** Reading on takes the bars out of the way, looking back brings them again. `toolbar`: 0 while it is there, 1 without. */
export function readingGestures(
  document: PdfDocument,
  toolbar: ThresholdMotionController,
): HTMLAttributes<HTMLElement> {
  let lastY = 0
  let way = 0
  let hasMoved = false
  const hasBottomBar = () => !store.get(desktopLayoutProvider)
  const followWay = (distance: number) => {
    way += distance
    if (Math.abs(way) <= turnDistance) return
    toolbar.settleTo(way > 0 ? 1 : 0)
    way = 0
  }
  const lift = (event: TouchEvent) => {
    for (const { identifier } of changedOf(event)) bottomBar.lift(identifier, performance.now())
    if (hasMoved) document.view?.snapWhenAtRest()
    hasMoved = false
  }
  return {
    onTouchStart(event) {
      for (const { identifier, screenX, screenY } of changedOf(event)) {
        lastY = screenY
        way = 0
        if (hasBottomBar()) bottomBar.press(identifier, screenX, screenY, performance.now())
      }
    },
    onTouchMove(event) {
      hasMoved = event.touches.length === 1
      for (const { identifier, screenX, screenY } of changedOf(event)) {
        bottomBar.move(identifier, screenX, screenY, performance.now())
        if (hasMoved) followWay(lastY - screenY)
        lastY = screenY
      }
    },
    onTouchEnd: lift,
    onTouchCancel: lift,
    onWheel({ deltaX, deltaY, ctrlKey }) {
      if (ctrlKey) return
      followWay(deltaY)
      if (hasBottomBar()) bottomBar.turnWheel(deltaX, deltaY, performance.now())
    },
    onClick({ currentTarget }) {
      if (toolbar.currentIndex === 0) return
      toolbar.settleTo(0)
      keepInPlace(currentTarget, toolbar)
    },
  }
}

/** The next press, such as the second of two, meets what the first one did, though the bar comes above it. */
function keepInPlace(pages: HTMLElement, toolbar: ThresholdMotionController): void {
  let { top } = pages.getBoundingClientRect()
  const sizes = new ResizeObserver(() => {
    const moved = Math.round(pages.getBoundingClientRect().top - top)
    if (toolbar.currentIndex === 0) pages.scrollTop += moved
    top += moved
    if (toolbar.currentIndex !== 0 || !toolbar.inTransition) sizes.disconnect()
  })
  sizes.observe(pages)
}

function changedOf({ changedTouches }: TouchEvent): readonly Touch[] {
  return Array.from(changedTouches as unknown as ArrayLike<Touch>)
}
