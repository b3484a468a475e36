import '../app/design/tokens.css'
import type { PageArticle } from '../app/browser/reader/page_article.ts'
import { buildReaderDocument } from '../app/browser/reader/reader/build_reader_document.ts'
import { drawText } from '../app/browser/reader/reader/draw_text.ts'
import {
  layOutArticle,
  pageFormatOf,
  type ReaderLayout,
} from '../app/browser/reader/reader/lay_out_article.ts'
import { markedWords } from '../app/browser/reader/reader/marked_words.ts'
import type { ReaderBlock } from '../app/browser/reader/reader/reader_document.ts'
import { dressArticle } from '../app/browser/reader/reader/reader_look.ts'
import { loadFormulaDrawing } from '../app/design/formulas/formula_drawing.ts'
import { markdownOf } from '../app/learning/notebooks/article_markdown.ts'
import { parseHtml } from '../app/platform/parse_html.ts'
import { preferenceTable } from '../app/settings/preferences/preference_table.ts'
import { keepFormulas } from '../engine/page_scripts/plugins/browser_readability_extractor/keep_formulas.ts'
import { looksLikeArticle } from '../engine/page_scripts/plugins/browser_readability_extractor/looks_like_article.ts'

/** The program of a window that reads articles and cuts them into pages, without a tab around them. */
const article = (contentHtml: string, details: Partial<PageArticle> = {}): PageArticle => ({
  url: 'https://a.example/path/page',
  title: 'Title',
  plainText: '',
  renderedContent: '',
  contentHtml,
  excerpt: '',
  siteName: '',
  byline: '',
  lang: 'en',
  published: '',
  ...details,
})

function describe({
  kind,
  level,
  indent = 0,
  marker = '',
  quotedAt,
  spans,
  imageUrl,
  aspectRatio,
}: ReaderBlock): string {
  const texts = spans.map(({ text, isBold, isItalic, link, math }) => {
    const marked = `${isBold ? '*' : ''}${isItalic ? '_' : ''}${math ? `$${math.tex}$` : text}`
    return link ? `[${marked}](${link})` : marked
  })
  return `${quotedAt === undefined ? '' : '|'}${'>'.repeat(indent)}${marker}${kind}${level || ''} ${texts.join('~')}${imageUrl ? ` <${imageUrl} ${aspectRatio}>` : ''}`
}

const testReader = {
  /** Its blocks below the title. */
  async read(contentHtml: string, details?: Partial<PageArticle>): Promise<readonly string[]> {
    const { canRead } = await loadFormulaDrawing()
    return buildReaderDocument(article(contentHtml, details), canRead).blocks.slice(1).map(describe)
  },

  /** Where links within the article lead, and how its lines run. */
  passages(contentHtml: string): readonly string[] {
    const { anchors, text, direction } = buildReaderDocument(article(contentHtml))
    return [direction, ...Array.from(anchors, ([name, at]) => `${name}: ${text.slice(at).split('\n', 1)[0]}`)]
  },

  /** As it goes into a notebook. */
  markdownOf: (contentHtml: string) => markdownOf(article(contentHtml)),

  /** What is wrong with the pages of an article: each line must be on one of them, as high as it was taken for. */
  async faultsOfPages(
    contentHtml: string,
    { lang, ...area }: { readonly lang: string; readonly width: number; readonly height: number },
  ): Promise<readonly string[]> {
    const formulas = await loadFormulaDrawing()
    const read = buildReaderDocument(article(contentHtml, { lang }), formulas.canRead)
    const format = pageFormatOf(preferenceTable.reader.default, area)
    let layout: ReaderLayout | undefined
    await layOutArticle({
      article: read,
      format,
      formulas,
      offset: () => 0,
      isCurrent: () => true,
      onPages: (pages) => {
        layout = pages
      },
    })
    const { pages = [], formulaScales: scales } = layout ?? {}
    const sheet = document.createElement('div')
    dressArticle(sheet, read, format.look)
    sheet.style.width = `${format.width}px`
    document.body.append(sheet)
    const heightOf = (block: ReaderBlock, part = {}) => {
      const { element } = drawText(block, { formulas, ...(scales && { scales }), ...part })
      sheet.append(element)
      return element.getBoundingClientRect().height
    }
    const faults: string[] = []
    const seen = new Map<ReaderBlock, { end: number; height: number }>()
    for (const [index, page] of pages.entries()) {
      const used = page.reduce((sum, { height, gapAfter }) => sum + height + gapAfter, 0)
      if (used > format.height + 0.1) faults.push(`page ${index} is ${used} high`)
      for (const { block, start, end, height } of page) {
        const { end: before, height: above } = seen.get(block) ?? { end: 0, height: 0 }
        if (start !== before) faults.push(`page ${index} begins at ${start} instead of ${before}`)
        seen.set(block, { end, height: above + height })
        const drawn = block.imageUrl ? height : heightOf(block, { start, end })
        if (Math.abs(drawn - height) > 0.5) faults.push(`page ${index}: ${drawn} high, ${height} expected`)
      }
    }
    for (const block of read.blocks) {
      const { end, height } = seen.get(block) ?? { end: 0, height: 0 }
      if (end !== block.text.length) faults.push(`${block.text.slice(0, 20)} ends at ${end}`)
      const whole = block.imageUrl ? height : heightOf(block)
      if (Math.abs(whole - height) > 1) faults.push(`${block.text.slice(0, 20)}: ${height} of ${whole}`)
    }
    sheet.remove()
    return pages.length > 3 ? faults : [...faults, `only ${pages.length} pages`]
  },

  /** What somebody copies who has marked an article, or it from the first formula's letters to the last one's. */
  async copied(contentHtml: string, isFromFormulas = false): Promise<string> {
    const formulas = await loadFormulaDrawing()
    const [, ...blocks] = buildReaderDocument(article(contentHtml), formulas.canRead).blocks
    const sheet = document.createElement('div')
    sheet.append(...blocks.map((block) => drawText(block, { formulas }).element))
    sheet.style.userSelect = 'text'
    document.body.append(sheet)
    const drawn = () => sheet.innerHTML.replaceAll(' style=""', '')
    const before = drawn()
    const letters = [...sheet.querySelectorAll('.katex-html .mord')]
    const [first = sheet, last = sheet] = isFromFormulas ? [letters[0], letters.at(-1)] : []
    getSelection()?.setBaseAndExtent(first, 0, last, last.childNodes.length)
    const text = markedWords(sheet)
    if (drawn() !== before) throw new Error('copying has changed the article')
    sheet.remove()
    return text
  },

  /** The sources of what a page shows as formulas, and whether each can be drawn. */
  async formulasIn(html: string): Promise<readonly (readonly [tex: string | null, isDrawn: boolean])[]> {
    const { canRead } = await loadFormulaDrawing()
    const page = parseHtml(html)
    keepFormulas(page)
    return Array.from(page.querySelectorAll('math'), (formula) => {
      const tex = formula.getAttribute('alttext')
      return [tex, canRead(tex ?? '')]
    })
  },

  /** How the letter of a formula looks. */
  async lookOf(tex: string): Promise<string> {
    const { draw } = await loadFormulaDrawing()
    const drawn = draw(tex, false)
    document.body.append(drawn ?? '')
    const letter = [...(drawn?.querySelectorAll('.katex-html *') ?? [])].find(
      ({ firstChild }) => firstChild instanceof Text,
    )
    const { fontFamily, fontWeight, fontStyle, textShadow } = getComputedStyle(letter ?? document.body)
    drawn?.remove()
    return [letter?.textContent, fontFamily, fontWeight, fontStyle, textShadow].join(' ')
  },

  looksLikeArticle: (html: string) => looksLikeArticle(parseHtml(html)),

  /** Whether a formula is drawn, or only its source. */
  async draws(tex: string): Promise<boolean> {
    const drawing = await loadFormulaDrawing()
    return drawing.draw(tex, false) !== undefined
  },
}
export type TestReader = typeof testReader
Object.assign(globalThis, { testReader })
document.body.dataset.startup = 'ready'
