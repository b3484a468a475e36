import { adoptSheet } from './adopt_sheet.ts'

const mark = 'data-on-paper'
const sheet = new CSSStyleSheet({ media: 'print' })
const holders = new Map<HTMLElement, HTMLElement>()

/** Of what each frame shows. They lie over the frames on paper, and go when it has been printed. */
export const pictures = {
  clear: () => holders.clear(),

  /** The page may not read what the frame shows: no way leads it to the picture itself. */
  set(frame: HTMLElement, picture: HTMLCanvasElement): void {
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
    // What the page leaves out on paper stays out.
    if (!frame.checkVisibility({ opacityProperty: true })) return ''
    const name = `--vexlan-frame-${index}`
    frame.setAttribute(mark, name)
    holder.setAttribute(mark, `over${name}`)
    holder.slot = frame.slot
    frame.after(holder)
    adoptSheet(frame, sheet)
    const look = { all: 'initial', visibility: 'inherit', ...placeOver(frame, name) }
    return `[${mark}=${name}] { anchor-name: ${name} !important }
[${mark}=over${name}] { ${Object.entries(look)
      .map(([property, value]) => `${property}: ${value} !important`)
      .join('; ')} }`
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

function placeOver(frame: HTMLElement, name: string): Readonly<Record<string, string>> {
  const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = frame
  // With an anchor, it would be seen on the last sheet.
  if (getComputedStyle(frame).position === 'fixed')
    return {
      position: 'fixed',
      left: `${offsetLeft}px`,
      top: `${offsetTop}px`,
      width: `${offsetWidth}px`,
      height: `${offsetHeight}px`,
    }
  return {
    position: 'absolute',
    'position-anchor': name,
    'position-visibility': 'always',
    left: 'anchor(left)',
    top: 'anchor(top)',
    width: 'anchor-size(width)',
    height: 'anchor-size(height)',
  }
}
