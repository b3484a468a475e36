import type { PdfView } from './pdf_view.ts'

/** Two fingers, and the wheel with Control, change the size around where they are. The answer ends it. */
export function followZoomGestures(pages: HTMLElement, view: PdfView): () => void {
  const ending = new AbortController()
  const { signal } = ending
  let pinch: { readonly distance: number; readonly zoom: number } | undefined
  const spanOf = ([one, other]: TouchList) =>
    one && other
      ? {
          distance: Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY),
          point: { x: (one.clientX + other.clientX) / 2, y: (one.clientY + other.clientY) / 2 },
        }
      : undefined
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
      const span = spanOf(touches)
      pinch = span && { distance: span.distance, zoom: view.zoom }
    },
    { signal },
  )
  pages.addEventListener(
    'touchmove',
    (event) => {
      const span = spanOf(event.touches)
      if (!pinch || !span) return
      event.preventDefault()
      view.zoomTo((pinch.zoom * span.distance) / pinch.distance, span.point)
    },
    { passive: false, signal },
  )
  return () => ending.abort()
}
