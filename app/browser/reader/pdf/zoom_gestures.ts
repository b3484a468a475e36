import type { PdfView } from './pdf_view.ts'

interface Pinch {
  readonly distance: number
  /** In the middle of the fingers. */
  readonly point: { readonly x: number; readonly y: number }
  factor: number
}

/** Two fingers, and the wheel with Control, change the size around where they are. The answer ends it. */
export function followZoomGestures(pages: HTMLElement, view: PdfView): () => void {
  const ending = new AbortController()
  const { signal } = ending
  const { style } = pages.firstElementChild as HTMLElement
  let pinch: Pinch | undefined
  pages.addEventListener(
    'wheel',
    (event) => {
      if (!event.ctrlKey) return
      event.preventDefault()
      view.zoomTo(view.zoom * Math.exp(-event.deltaY / 300), { x: event.clientX, y: event.clientY })
    },
    { passive: false, signal },
  )
  pages.addEventListener(
    'touchstart',
    ({ touches }) => {
      pinch = pinchOf(touches)
      if (!pinch) return
      const { left, top } = pages.getBoundingClientRect()
      const [x, y] = [pinch.point.x - left + pages.scrollLeft, pinch.point.y - top + pages.scrollTop]
      style.transformOrigin = `${x}px ${y}px`
    },
    { signal },
  )
  pages.addEventListener(
    'touchmove',
    (event) => {
      const now = pinchOf(event.touches)
      if (!pinch || !now) return
      event.preventDefault()
      pinch.factor = now.distance / pinch.distance
      // Drawn anew, the pages would lose the elements that the fingers hold.
      style.transform = `scale(${pinch.factor})`
    },
    { passive: false, signal },
  )
  const end = () => {
    if (!pinch) return
    const { factor, point } = pinch
    pinch = undefined
    style.transform = ''
    view.zoomTo(view.zoom * factor, point)
  }
  pages.addEventListener('touchend', end, { signal })
  pages.addEventListener('touchcancel', end, { signal })
  return () => ending.abort()
}

function pinchOf({ 0: one, 1: other }: TouchList): Pinch | undefined {
  if (!one || !other) return undefined
  return {
    distance: Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY),
    point: { x: (one.clientX + other.clientX) / 2, y: (one.clientY + other.clientY) / 2 },
    factor: 1,
  }
}
