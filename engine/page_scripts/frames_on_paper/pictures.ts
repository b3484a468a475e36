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

addEventListener('beforeprint', () => {
  const rules = [...holders].map(([frame, holder], index) => {
    const name = `--vexlan-frame-${index}`
    frame.setAttribute(mark, name)
    holder.setAttribute(mark, `over${name}`)
    const root = frame.getRootNode()
    const home = root instanceof ShadowRoot ? root : document.documentElement
    home.append(holder)
    adoptSheet(frame, sheet)
    return `[${mark}=${name}] { anchor-name: ${name} !important }
[${mark}=over${name}] { all: initial !important; position: absolute !important; position-anchor: ${name} !important; position-visibility: always !important; left: anchor(left) !important; top: anchor(top) !important; width: anchor-size(width) !important; height: anchor-size(height) !important }`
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
