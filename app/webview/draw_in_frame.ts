import { fillFromTop } from './fill_from_top.ts'
import type { PagePlace } from './page_layer.ts'

/** The page and what stands for it lie in two frames, each with half of a card's shadow. */
const onItsWay = 'pointer-events:none;box-shadow:0 8px 16px rgb(0 0 0/4%)'

/**
 * Puts a page, or what stands for it, into its place: `frame` is an element of the window's own with one child, which
 * gets the page's size. Everything else changes only how it is drawn, so nothing is laid out anew on the way.
 */
export function drawInFrame({ style, firstElementChild }: HTMLElement, place: PagePlace): void {
  const { width, height, opacity, order = 0 } = place
  const frame = place.frame ?? place
  const scale = fillFromTop(place, frame)
  const aside = place.frame?.isCentred ? (frame.width - width * scale) / 2 : 0
  style.cssText = `position:fixed;left:0;top:0;overflow:clip;contain:strict;width:${frame.width}px;height:${
    frame.height
  }px;border-radius:${place.frame?.radius ?? 0}px;transform:translate(${frame.left}px,${
    frame.top
  }px);z-index:${order};opacity:${opacity ?? 1};${place.frame ? onItsWay : ''}`
  const sheet = (firstElementChild as HTMLElement).style
  sheet.cssText = `position:absolute;transform-origin:0 0;width:${width}px;height:${height}px;transform:translate(${aside}px,0) scale(${scale})`
}
