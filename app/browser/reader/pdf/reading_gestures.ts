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
  const hasBottomBar = () => !store.get(desktopLayoutProvider)
  const followWay = (distance: number) => {
    way += distance
    if (Math.abs(way) <= turnDistance) return
    toolbar.settleTo(way > 0 ? 1 : 0)
    way = 0
  }
  const lift = ({ changedTouches }: TouchEvent) => {
    for (const { identifier } of Array.from(changedTouches as unknown as ArrayLike<Touch>))
      bottomBar.lift(identifier, performance.now())
    document.view?.snapWhenAtRest()
  }
  return {
    onTouchStart({ changedTouches }) {
      for (const { identifier, screenX, screenY } of Array.from(
        changedTouches as unknown as ArrayLike<Touch>,
      )) {
        lastY = screenY
        way = 0
        if (hasBottomBar()) bottomBar.press(identifier, screenX, screenY, performance.now())
      }
    },
    onTouchMove({ changedTouches, touches }) {
      for (const { identifier, screenX, screenY } of Array.from(
        changedTouches as unknown as ArrayLike<Touch>,
      )) {
        bottomBar.move(identifier, screenX, screenY, performance.now())
        if (touches.length === 1) followWay(lastY - screenY)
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
    onClick: () => toolbar.settleTo(0),
  }
}
