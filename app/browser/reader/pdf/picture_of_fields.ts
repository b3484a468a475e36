import { brokenLines } from './broken_lines.ts'

const mostPictured = 500

/** Puts what has been entered on the picture of the pages: there it lies over them. */
export function pictureFields(pages: HTMLElement, context: CanvasRenderingContext2D): void {
  const { left: originX, top: originY } = pages.getBoundingClientRect()
  const parts = pages.querySelectorAll<HTMLElement>('.annotationLayer :is(canvas, input, textarea, select)')
  for (const part of [...parts].slice(0, mostPictured)) {
    const { left, top, width, height } = part.getBoundingClientRect()
    const [x, y] = [left - originX, top - originY]
    const isInSight = width > 0 && y < context.canvas.height && y + height > 0
    if (!isInSight) continue
    if (part instanceof HTMLCanvasElement) context.drawImage(part, x, y, width, height)
    else {
      const { backgroundColor } = getComputedStyle(part)
      for (const colour of [backgroundColor, getComputedStyle(part).getPropertyValue('--tint')]) {
        context.fillStyle = colour
        context.fillRect(x, y, width, height)
      }
      if (!part.matches('[type="checkbox"], [type="radio"], [type="password"]'))
        pictureText(part as HTMLInputElement, { x, y, width, height }, context)
    }
  }
}

interface Box {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

function pictureText(
  field: HTMLInputElement,
  { x, y, width, height }: Box,
  context: CanvasRenderingContext2D,
): void {
  const { font, color, textAlign, fontSize, paddingLeft, lineHeight } = getComputedStyle(field)
  const [size, padding, step] = [fontSize, paddingLeft, lineHeight].map(Number.parseFloat) as [
    number,
    number,
    number,
  ]
  const isLong = field.localName === 'textarea'
  context.save()
  context.beginPath()
  context.rect(x, y, width, height)
  context.clip()
  Object.assign(context, {
    font,
    fillStyle: color,
    textBaseline: 'middle',
    textAlign: textAlign === 'start' ? 'left' : textAlign,
  })
  const text = field instanceof HTMLSelectElement ? (field.selectedOptions[0]?.text ?? '') : field.value
  const widthOf = (line: string) => context.measureText(line).width
  const lines = isLong ? brokenLines(text, width - 2 * padding, widthOf) : [text]
  const start =
    { center: x + width / 2, right: x + width - padding }[textAlign as 'center' | 'right'] ?? x + padding
  for (const [index, line] of lines.entries())
    context.fillText(line, start, isLong ? y + (index + 0.5) * step : y + height / 2 + size / 20)
  context.restore()
}
