import { currentTranslations } from '../../l10n/l10n.ts'
import { splitIntoWords } from '../../l10n/word_breaks.ts'
import type { LoadErrorContent } from './load_error_content.ts'

interface PaperSize {
  readonly width: number
  readonly height: number
}

const ink = '#1a1a1a'

/** A sheet of lined paper with everything that is to say on it. */
export function drawPaper(
  content: LoadErrorContent,
  paper: PaperSize,
  pixelRatio: number,
): HTMLCanvasElement {
  const { width, height } = paper
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(Math.ceil(width * pixelRatio), 1)
  canvas.height = Math.max(Math.ceil(height * pixelRatio), 1)
  const pen = canvas.getContext('2d') as CanvasRenderingContext2D
  pen.scale(pixelRatio, pixelRatio)
  const marginX = drawSheet(pen, paper)
  const left = marginX + Math.max(18, 0.03 * width)
  const paddingRight = Math.max(22, 0.035 * width)
  writeContent(pen, content, { left, width: width - left - paddingRight, paper })

  const size = makerSize(paper)
  pen.textAlign = 'right'
  const bottom = height - bottomMargin(height)
  write(pen, 'Vexlan', width - paddingRight, bottom - size, {
    ...{ size, weight: 700, lineHeight: 1, colour: '#5e6887', spacing: 0.8, mostLines: 1 },
    width: width / 2,
  })
  return canvas
}

/** Text that grew with a wide, low sheet would run off its end. */
const textScale = ({ width, height }: PaperSize) => Math.min(width, height)

const makerSize = (paper: PaperSize) => Math.max(12, 0.02 * textScale(paper))
const bottomMargin = (height: number) => Math.max(18, 0.06 * height)

/** Answers where the margin is. */
function drawSheet(pen: CanvasRenderingContext2D, { width, height }: PaperSize): number {
  pen.fillStyle = '#fdfbf7'
  pen.fillRect(0, 0, width, height)
  const light = pen.createLinearGradient(0, 0, width, height)
  light.addColorStop(0, 'rgb(255 255 255 / 22%)')
  light.addColorStop(0.58, 'rgb(255 255 255 / 0%)')
  light.addColorStop(1, 'rgb(215 208 197 / 18%)')
  pen.fillStyle = light
  pen.fillRect(0, 0, width, height)

  pen.fillStyle = '#e0e8f5'
  const ruleHeight = Math.max(1.4, 0.0022 * width)
  for (let y = Math.max(78, 0.16 * height); y < height; y += Math.max(28, 0.085 * height)) {
    pen.fillRect(0, y - ruleHeight / 2, width, ruleHeight)
  }
  pen.fillStyle = '#ff9999'
  const marginX = Math.max(64, 0.12 * width)
  const marginWidth = Math.max(1.5, 0.0026 * width)
  pen.fillRect(marginX - marginWidth / 2, 0, marginWidth, height)
  pen.fillStyle = '#050505'
  const holeX = Math.min(30, 0.045 * width)
  const radius = Math.min(Math.max(7, 0.015 * width), holeX - 4)
  for (let y = Math.max(44, 0.1 * height); y < height - 24; y += Math.max(42, 0.12 * height)) {
    pen.beginPath()
    pen.arc(holeX, y, radius, 0, 2 * Math.PI)
    pen.fill()
  }
  return marginX
}

interface Column {
  readonly left: number
  readonly width: number
  readonly paper: PaperSize
}

function writeContent(
  pen: CanvasRenderingContext2D,
  { title, code, message, hints, details }: LoadErrorContent,
  { left, width, paper }: Column,
): void {
  const { height } = paper
  const scale = textScale(paper)
  const titleStyle = { weight: 800, lineHeight: 1, colour: '#d32f2f', spacing: 0.3, mostLines: 2, width }
  const titleSize = fit(pen, title, titleStyle, Math.max(34, 0.1 * scale), Math.max(22, 0.064 * scale), 1)
  let y = write(pen, title, left, Math.max(42, 0.11 * height), {
    ...titleStyle,
    size: titleSize,
    // Rather one more than an end that nobody can read.
    mostLines: 3,
  })
  if (code) {
    const codeStyle = { weight: 700, lineHeight: 1.1, colour: ink, mostLines: 1, width }
    const size = fit(pen, code, codeStyle, Math.max(13, 0.026 * scale), Math.max(10, 0.02 * scale), 0.5)
    y = write(pen, code, left, y + 10, { ...codeStyle, size }) + 12
  } else {
    y = Math.max(y + 12, 118, 0.27 * height)
  }
  y = write(pen, message, left, y, {
    ...{ size: Math.max(14, 0.032 * scale), weight: 700, lineHeight: 1.2, colour: ink, mostLines: 4, width },
  })
  const small = { weight: 500, colour: '#333333', width }
  const hintStyle = { ...small, size: Math.max(12, 0.024 * scale), lineHeight: 1.45, width: width - 10 }
  const asList = (items: readonly string[]) => items.map((item) => `• ${item}`).join('\n')
  choose(pen, hintStyle)
  const neededLines = breakLines(pen, asList(hints), hintStyle.width).length
  // Where there is room, the hints stand apart from the message.
  if (neededLines <= 4) y = Math.max(y + 22, 0.42 * height)
  const texts = currentTranslations().browser.loadError
  const lineCount = 1 + hints.length + details.length
  const items = [
    ...hints,
    ...(lineCount < 6 ? [texts.fallbackRetry] : []),
    ...(lineCount < 8 ? [texts.fallbackDns] : []),
  ]
  const end = height - bottomMargin(height) - makerSize(paper)
  const linesFrom = (top: number, { size, lineHeight }: Pick<TextStyle, 'size' | 'lineHeight'>) =>
    Math.max(1, Math.floor((end - top) / (size * lineHeight)))
  y += 14
  const hintLines = Math.min(Math.max(4, neededLines), linesFrom(y, hintStyle))
  y = write(pen, asList(items), left + 10, y, { ...hintStyle, mostLines: hintLines }) + 12
  const detailStyle = { size: Math.max(10, 0.02 * scale), weight: 600, lineHeight: 1.35, colour: '#525252' }
  if (y + detailStyle.size > end) return
  write(pen, details.join('\n'), left, y, {
    ...{ ...detailStyle, mostLines: linesFrom(y, detailStyle), width },
  })
}

interface TextStyle {
  readonly size: number
  readonly weight: number
  readonly lineHeight: number
  readonly colour: string
  readonly spacing?: number
  readonly mostLines: number
  readonly width: number
}

/** The largest size at which the text needs no more lines than it may have. */
function fit(
  pen: CanvasRenderingContext2D,
  text: string,
  style: Omit<TextStyle, 'size'>,
  largest: number,
  smallest: number,
  step: number,
): number {
  let size = largest
  while (size > smallest) {
    choose(pen, { ...style, size })
    if (breakLines(pen, text, style.width).length <= style.mostLines) break
    size = Math.max(size - step, smallest)
  }
  return size
}

/** Answers where the text ends. */
function write(pen: CanvasRenderingContext2D, text: string, x: number, y: number, style: TextStyle): number {
  choose(pen, style)
  const lines = breakLines(pen, text, style.width)
  const shown = lines.slice(0, style.mostLines)
  if (shown.length < lines.length) shown.push(shorten(pen, shown.pop() ?? '', style.width))
  const height = style.size * style.lineHeight
  shown.forEach((line, index) => {
    pen.fillText(line, x, y + (index + 0.5) * height)
  })
  return y + shown.length * height
}

function choose(
  pen: CanvasRenderingContext2D,
  { size, weight, colour, spacing = 0 }: Omit<TextStyle, 'mostLines'>,
): void {
  pen.font = `${weight} ${size}px ${getComputedStyle(document.body).fontFamily}`
  pen.letterSpacing = `${spacing}px`
  pen.fillStyle = colour
  pen.textBaseline = 'middle'
}

function shorten(pen: CanvasRenderingContext2D, line: string, width: number): string {
  const letters = [...line.trimEnd()]
  while (letters.length > 0 && pen.measureText(`${letters.join('')}…`).width > width) letters.pop()
  return `${letters.join('')}…`
}

const spaced = /\S+\s*|\s+/g

function breakLines(pen: CanvasRenderingContext2D, text: string, width: number): string[] {
  const fits = (line: string) => pen.measureText(line.trimEnd()).width <= width
  return text.split('\n').flatMap((paragraph) => {
    const lines = ['']
    const add = (part: string) => {
      const line = lines.at(-1) as string
      if (line === '' || fits(line + part)) lines[lines.length - 1] = line + part
      else lines.push(part)
    }
    for (const part of splitIntoWords(paragraph).flatMap((each) => each.match(spaced) ?? [])) {
      if (fits(part)) add(part)
      else for (const letter of part) add(letter)
    }
    return lines
  })
}
