import { drawnParentOf } from '../find_in_page/drawn_parent.ts'
import { adoptSheet } from './adopt_sheet.ts'

const mark = 'data-on-paper'
const sheet = new CSSStyleSheet({ media: 'print' })
const holders = new Map<Element, HTMLElement>()

/** Of what each frame shows. They lie over the frames on paper, and go when it has been printed. */
export const pictures = {
  clear: () => holders.clear(),

  /** The page may not read what the frame shows: no way leads it to the picture itself. */
  set(frame: Element, picture: HTMLCanvasElement): void {
    const holder = document.createElement('div')
    holder.style.display = 'none'
    picture.style.cssText = 'width:100%;height:100%;object-fit:contain'
    holder.attachShadow({ mode: 'closed' }).append(picture)
    holders.set(frame, holder)
  },
}

// Now everything has the style and the size that it has on paper; `beforeprint` comes too early for that.
matchMedia('print').addEventListener('change', ({ matches }) => {
  if (!matches) return
  const rules = [...holders].map(([frame, holder], index) => {
    if (isLeftOut(frame)) return ''
    const name = `--vexlan-frame-${index}`
    frame.setAttribute(mark, name)
    holder.setAttribute(mark, `over${name}`)
    const root = frame.getRootNode()
    const home = root instanceof ShadowRoot ? root : document.documentElement
    home.append(holder)
    adoptSheet(frame, sheet)
    const look = Object.entries({ all: 'initial', position: 'absolute', ...placeOver(frame, name) })
    return `[${mark}=${name}] { anchor-name: ${name} !important }
[${mark}=over${name}] { ${look.map(([property, value]) => `${property}: ${value} !important`).join('; ')} }`
  })
  sheet.replaceSync(rules.join(''))
})

addEventListener('afterprint', () => {
  for (const [frame, holder] of holders) {
    frame.removeAttribute(mark)
    holder.remove()
  }
  holders.clear()
})

/** By the page itself. That the frame can't be seen says nothing: we have hidden it. */
function isLeftOut(frame: Element): boolean {
  const parent = drawnParentOf(frame)
  const isParentShown = !parent || getComputedStyle(parent).visibility === 'visible'
  return !isParentShown || !frame.checkVisibility({ opacityProperty: true })
}

function placeOver(frame: Element, name: string): Readonly<Record<string, string>> {
  if (isFixed(frame)) {
    // Once, on the first sheet. An anchor would lead it to another one.
    const { left, top, width, height } = frame.getBoundingClientRect()
    return { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` }
  }
  return {
    'position-anchor': name,
    'position-visibility': 'always',
    left: 'anchor(left)',
    top: 'anchor(top)',
    width: 'anchor-size(width)',
    height: 'anchor-size(height)',
  }
}

function isFixed(element: Element | null): boolean {
  return (
    element !== null && (getComputedStyle(element).position === 'fixed' || isFixed(drawnParentOf(element)))
  )
}
