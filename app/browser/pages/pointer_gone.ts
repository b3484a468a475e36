import { addTabPageService } from '../tabs/page_services.ts'

/** Of the window, what the mouse is on. None while it is in a page. */
let under: Element | undefined

addEventListener(
  'pointermove',
  ({ pointerType, target }) => {
    const isBack = !under
    under = pointerType === 'mouse' && target instanceof Element ? target : undefined
    // The engine takes it for never gone. It tells of what comes below a mouse that doesn't move, too.
    if (isBack && under) cross(under, 'pointerover')
  },
  { capture: true, passive: true },
)

/**
 * The engine doesn't tell the window that the mouse has gone from it straight to a page. What shows something only below
 * a mouse would go on doing so over the page.
 */
function leave(): void {
  const left = under
  under = undefined
  if (left) cross(left, 'pointerout')
}

function cross(element: Element, crossing: 'pointerover' | 'pointerout'): void {
  element.dispatchEvent(new PointerEvent(crossing, { bubbles: true, pointerType: 'mouse' }))
}

addTabPageService(() => ({
  onWebViewCreated(view) {
    for (const sign of ['pointer', 'pointerCame']) view.onPageMessage(sign, leave)
  },
}))
