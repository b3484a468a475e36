import { type Paragraph, runsOn } from './paragraphs.ts'

const dimmedMs = 500
const clearedMs = 350
/** Whoever waits longer than that wants to read what is there. */
const longestMs = 10_000
/** Quick answers need no sign. */
const patienceMs = 250
const dimmed = -0.5

/**
 * What is being translated steps back a little, and comes forward with its new words. Nothing of the page's own styles
 * is touched.
 */
export class WaitingMarks {
  readonly #marks = new Map<Element, { readonly paragraphs: Set<Paragraph>; readonly animation: Animation }>()

  get isEmpty(): boolean {
    return this.#marks.size === 0
  }

  add(paragraph: Paragraph): void {
    const element = partOfItsOwn(paragraph)
    if (!element || matchMedia('(prefers-reduced-motion)').matches) return
    const known = this.#marks.get(element)
    if (known) known.paragraphs.add(paragraph)
    else {
      // Some texts are less than opaque by themselves.
      const steps = [
        { opacity: 0, easing: 'ease-in-out' },
        { opacity: dimmed, offset: dimmedMs / longestMs },
        { opacity: dimmed, offset: 0.9, easing: 'ease-in-out' },
        { opacity: 0 },
      ]
      const animation = element.animate(steps, { duration: longestMs, delay: patienceMs, composite: 'add' })
      this.#marks.set(element, { paragraphs: new Set([paragraph]), animation })
    }
  }

  remove(paragraph: Paragraph): void {
    for (const [element, { paragraphs, animation }] of this.#marks) {
      if (!paragraphs.delete(paragraph) || paragraphs.size > 0) continue
      this.#marks.delete(element)
      animation.cancel()
      element.animate([{ opacity: dimmed }, { opacity: 0 }], {
        duration: clearedMs,
        easing: 'ease-out',
        composite: 'add',
      })
    }
  }

  clear(): void {
    for (const { animation } of this.#marks.values()) animation.cancel()
    this.#marks.clear()
  }
}

/** Nothing else is to fade with it. */
function partOfItsOwn({ pieces }: Paragraph): Element | undefined {
  const nodes = pieces.map(({ node }) => node).filter((node) => node instanceof Text)
  let element = nodes[0]?.parentElement
  while (element && !nodes.every((node) => element?.contains(node))) element = element.parentElement
  const isShared = !element || [...element.children].some((child) => !runsOn(child))
  return isShared ? undefined : (element ?? undefined)
}
