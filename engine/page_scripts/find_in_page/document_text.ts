import type { DocumentLayout, PrintedLine } from '../../../protocol/framed_document.ts'

const svg = 'http://www.w3.org/2000/svg'
/** Around each page. */
const shadow = { left: 5, top: 3 }

const lettersPx = 100
const letters = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D
letters.font = `${lettersPx}px sans-serif`

/** The letters are to be seen through it. */
const selectionSheet = new CSSStyleSheet()
selectionSheet.replaceSync('::selection { background: rgb(0 110 255 / 0.3) }')

let known: { readonly layout: DocumentLayout; readonly text: HTMLElement } | undefined

/**
 * The engine's viewer draws a PDF as a picture. The text lies over that unseen, and is found, scrolled to and selected like
 * that of any page.
 */
export function documentText(): Element | undefined {
  return known?.text.isConnected ? known.text : undefined
}

/** Answers whether the text is still wanted. */
export function beginDocumentText(layout: DocumentLayout): boolean {
  const sizer = document.getElementById('sizer')
  if (!sizer || JSON.stringify(layout) === JSON.stringify(known?.layout)) return false
  if (known) known.text.remove()
  else {
    document.adoptedStyleSheets.push(selectionSheet)
    // Whoever goes on in the document selects something there.
    addEventListener('focusin', () => getSelection()?.removeAllRanges())
  }
  const text = document.createElement('div')
  text.ariaHidden = 'true'
  text.style.cssText =
    'position:relative;z-index:1;height:100%;font-family:sans-serif;fill:none;pointer-events:none;white-space:pre'
  // The viewer centres what is narrower than its frame.
  sizer.style.marginInline = 'auto'
  known = { layout, text }
  return true
}

export function addPageText(number: number, lines: readonly PrintedLine[]): void {
  const place = known?.layout.pageDimensions[number]
  if (!known || !place) return
  const { width, height, layoutOptions } = known.layout
  const left = layoutOptions.twoUpViewEnabled ? place.x : (width - place.width) / 2
  const page = draw('svg', { viewBox: `${-shadow.left} ${-shadow.top} ${place.width} ${place.height}` })
  const part = (length: number, whole: number) => `${(length / whole) * 100}%`
  // Drawn with all its pages, a long document would hardly scroll.
  page.style.cssText = `position:absolute;content-visibility:auto;left:${part(left, width)};top:${part(place.y, height)};width:${part(place.width, width)};height:${part(place.height, height)}`
  for (const { angle, pieces } of lines) {
    const line = draw('g', { transform: `rotate(${angle})` })
    // Words may be made of several pieces, and end with the line.
    line.style.display = 'block'
    for (const { text, x, y, width, height } of pieces) {
      const stretch = (width / letters.measureText(text).width) * (lettersPx / height)
      const piece = draw('text', {
        transform: `translate(${x} ${y}) scale(${stretch || 1} 1)`,
        'font-size': height,
      })
      piece.style.display = 'inline'
      piece.textContent = text
      line.append(piece)
    }
    page.append(line)
  }
  known.text.append(page)
  // Laid out anew for each page, a long document would take minutes.
  if (number === known.layout.pageDimensions.length - 1) document.getElementById('sizer')?.append(known.text)
}

function draw(name: string, attributes: Readonly<Record<string, string | number | boolean>>): SVGElement {
  const element = document.createElementNS(svg, name) as SVGElement
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, `${value}`)
  return element
}
