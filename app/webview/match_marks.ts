import type { MatchMark } from '../../protocol/page_views.ts'

export interface MatchMarks {
  readonly others: readonly MatchMark[]
  readonly active: readonly MatchMark[]
}

/** Seen on light and dark pages alike, with the words still readable through them. */
const colors = {
  others: { fill: 'rgb(255 214 10 / 0.36)', stroke: 'rgb(178 132 0 / 0.55)' },
  active: { fill: 'rgb(255 122 0 / 0.45)', stroke: 'rgb(214 84 0)' },
}
const roundingPx = 2

/** What find in page marks, as a picture to lay over the page: one path each copes with thousands of matches. */
export function drawMatchMarks({ others, active }: MatchMarks): SVGSVGElement {
  const picture = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  picture.dataset.testid = 'match-marks'
  picture.ariaHidden = 'true'
  picture.style.cssText = 'position:absolute;inset:0;width:100%;height:100%;pointer-events:none'
  picture.append(drawPath(others, colors.others), drawPath(active, colors.active))
  return picture
}

function drawPath(marks: readonly MatchMark[], { fill, stroke }: (typeof colors)['active']): SVGPathElement {
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path')
  path.setAttribute('d', marks.map(outline).join(''))
  path.setAttribute('fill', fill)
  path.setAttribute('stroke', stroke)
  return path
}

function outline({ left, top, width, height }: MatchMark): string {
  const r = Math.min(roundingPx, width / 2, height / 2)
  const [across, down] = [width - 2 * r, height - 2 * r]
  const corner = (x: number, y: number) => `a${r} ${r} 0 0 1 ${x} ${y}`
  return `M${left + r} ${top}h${across}${corner(r, r)}v${down}${corner(-r, r)}h${-across}${corner(-r, -r)}v${-down}${corner(r, -r)}z`
}
