import { elementAt } from './drawn_tree.ts'

/** Leaves a line or two of what was there. */
const partOfScreen = 0.9

export function scrollBy(
  screens: number,
  within = elementAt(innerWidth / 2, innerHeight / 2) ?? document.body,
): void {
  const scroller = scrollerOf(within)
  scroller.scrollBy({ top: screens * partOfScreen * scroller.clientHeight, behavior: 'instant' })
}

/** What moves when somebody scrolls there. */
export function scrollerOf(element: Element): Element {
  for (let each: Element | null = element; each && each !== document.body; each = each.parentElement) {
    if (each.scrollHeight <= each.clientHeight + 1) continue
    if (/auto|scroll/.test(getComputedStyle(each).overflowY)) return each
  }
  return document.scrollingElement ?? document.documentElement
}
