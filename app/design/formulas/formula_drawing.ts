import type { KatexOptions } from 'katex'
import { withMissingLetters } from './missing_letters.ts'
import { withShortNames } from './short_names.ts'

/** Draws formulas written in TeX. Its program, fonts and styles come with the first one. */
export interface FormulaDrawing {
  /** Whether the source is a formula. */
  canRead(tex: string): boolean
  /** None for a formula that can't be drawn, or not without danger: its source then says more. */
  draw(tex: string, isDisplayed: boolean): HTMLElement | undefined
}

/** What nests deeper can end the window. */
const maxDepth = 300
const maxLength = 4000

let loading: Promise<FormulaDrawing> | undefined

export function loadFormulaDrawing(): Promise<FormulaDrawing> {
  loading ??= load().catch((error) => {
    loading = undefined
    throw error
  })
  return loading
}

async function load(): Promise<FormulaDrawing> {
  const [{ default: katex }] = await Promise.all([import('katex'), addStyles()])
  // Whoever measures a formula needs its letters. They are on this machine.
  const fonts = [...document.fonts].filter(({ family }) => family.includes('KaTeX'))
  await Promise.allSettled(fonts.map((font) => font.load()))
  const { __parse: parse } = katex as unknown as { __parse(tex: string, options: KatexOptions): unknown }
  const options: KatexOptions = { maxSize: 10, strict: 'ignore', trust: false }
  return {
    canRead: (tex) =>
      tex.length <= maxLength && withShortNames((macros) => parse(tex, { ...options, macros })) !== undefined,
    draw: (tex, isDisplayed) => {
      if (tex.length > maxLength) return undefined
      const formula = document.createElement('span')
      const drawn = withShortNames((macros) => {
        katex.render(withMissingLetters(tex), formula, { ...options, macros, displayMode: isDisplayed })
        return formula
      })
      return drawn && depthOf(drawn) <= maxDepth ? drawn : undefined
    },
  }
}

function depthOf(root: Element): number {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT)
  let depth = 0
  let deepest = 0
  for (;;) {
    if (walker.firstChild()) deepest = Math.max(deepest, ++depth)
    else {
      while (!walker.nextSibling()) {
        if (!walker.parentNode()) return deepest
        depth--
      }
    }
  }
}

function addStyles(): Promise<void> {
  const sheet = document.createElement('link')
  sheet.rel = 'stylesheet'
  sheet.href = '/formulas.css'
  return new Promise((resolve, reject) => {
    sheet.onload = () => resolve()
    sheet.onerror = () => {
      sheet.remove()
      reject(new Error('the styles of formulas are missing'))
    }
    document.head.append(sheet)
  })
}
