import { type Box, commonPart, viewportBox } from '../find_in_page/box.ts'

/** The part of this frame that is in sight, and where it lies in a picture of the whole page. */
export interface Screen {
  readonly box: Box
  readonly left: number
  readonly top: number
  /** In pixels of the page, however many dots the picture has. */
  readonly pictureWidth: number
  /** That the page has on the screen for each of its pixels. */
  readonly dotsPerPixel: number
}

export function wholeScreen(): Screen {
  const { width, scale } = visualViewport as VisualViewport
  return {
    box: viewportBox(),
    left: 0,
    top: 0,
    // With the bar to scroll it.
    pictureWidth: (width * innerWidth) / document.documentElement.clientWidth,
    dotsPerPixel: devicePixelRatio * scale,
  }
}

/** The same for what the frame holds, which stands in the upper left of what is in sight. */
export function screenWithin(frame: HTMLElement, screen: Screen): Screen {
  const style = getComputedStyle(frame)
  const padding = (side: string) => Number.parseFloat(style.getPropertyValue(`padding-${side}`))
  const outer = frame.getBoundingClientRect()
  const [x, y] = [outer.left + frame.clientLeft, outer.top + frame.clientTop]
  const content = {
    left: x + padding('left'),
    top: y + padding('top'),
    right: x + frame.clientWidth - padding('right'),
    bottom: y + frame.clientHeight - padding('bottom'),
  }
  const seen = commonPart(screen.box, content)
  return {
    ...screen,
    box: {
      left: seen.left - content.left,
      top: seen.top - content.top,
      right: seen.right - content.left,
      bottom: seen.bottom - content.top,
    },
    left: screen.left + seen.left - screen.box.left,
    top: screen.top + seen.top - screen.box.top,
  }
}
