import { fileURLToPath } from 'node:url'
import { getDocument, OPS, type PDFDocumentProxy, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { withWordsMended } from './broken_words.ts'
import { mayDrawBullets, withDrawnBullets } from './drawn_bullets.ts'
import { withLinesFromLeft } from './lines_from_right.ts'
import { listsTogether } from './list_points.ts'
import { withNumberedHeadings } from './numbered_headings.ts'
import { linesOfPage } from './pdf_lines.ts'
import { headedBy, outlineOf } from './pdf_outline.ts'
import { type PageLines, paragraphsOf } from './pdf_paragraphs.ts'
import { FileProblemError, type ReadBlocks } from './read_material.ts'
import { SecretFonts, secretSign, withoutSecrets } from './secret_fonts.ts'
import { withoutSteps } from './slide_steps.ts'
import { withDepthsByNumber } from './title_depths.ts'
import { withWholeSentences } from './whole_sentences.ts'

const library = fileURLToPath(new URL('.', import.meta.resolve('pdfjs-dist/package.json')))
/** A number or a stamp is no text. */
const fewLetters = 20
/** Where the table of contents of a whole file is announced. */
const endBytes = 4096

export async function readPdf(bytes: Buffer): Promise<ReadBlocks> {
  // The library would make something of the first half, and nobody would know that the other one is missing.
  if (!bytes.subarray(-endBytes).includes('startxref')) throw new FileProblemError('unreadableSourceFile')
  const loading = getDocument({
    data: new Uint8Array(bytes),
    cMapUrl: `${library}cmaps/`,
    standardFontDataUrl: `${library}standard_fonts/`,
    wasmUrl: `${library}wasm/`,
    disableFontFace: true,
    verbosity: 0,
  })
  const document = await loading.promise.catch((error: Error) => {
    const isLocked = error.name === 'PasswordException'
    throw new FileProblemError(isLocked ? 'lockedSourceFile' : 'unreadableSourceFile')
  })
  const fonts = new SecretFonts()
  let read = await readPages(document, fonts)
  // What the last pages have told of a font holds for the first ones too.
  if (read.hasNews) read = await readPages(document, fonts)
  const { pages, imageOnlyPages } = read
  const outline = await outlineOf(document)
  await loading.destroy()
  const blocks = paragraphsOf(
    withoutSteps(pages.filter(({ number }) => !imageOnlyPages.includes(number))),
  ).map((block) => ({ ...block, text: withoutSecrets(block.text) }))
  const headed =
    outline.length > 0 ? headedBy(outline, blocks) : withDepthsByNumber(withNumberedHeadings(blocks))
  return {
    blocks: withWordsMended(listsTogether(withWholeSentences(headed))),
    unitKind: 'pages',
    unitCount: pages.length,
    imageOnlyPages,
    multiColumnPages: pages.filter(({ hasColumns }) => hasColumns).map(({ number }) => number),
    tablePages: pages.filter(({ hasTable }) => hasTable).map(({ number }) => number),
  }
}

async function readPages(document: PDFDocumentProxy, fonts: SecretFonts) {
  const pages: PageLines[] = []
  const imageOnlyPages: number[] = []
  let hasNews = false
  const hasDrawings = await mayDrawBullets(document)
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number)
    const { width, height, transform } = page.getViewport({ scale: 1 })
    const { items } = await page.getTextContent()
    const texts = items.flatMap((item) => ('str' in item ? [item] : []))
    hasNews = fonts.hear(texts) || hasNews
    const readable = texts.map((text) =>
      fonts.has(text.fontName) ? { ...text, str: text.str.replace(/\S/g, secretSign) } : text,
    )
    const { texts: turned, isMirrored } = withLinesFromLeft(readable, page.view)
    const marked = hasDrawings && !isMirrored ? await withDrawnBullets(turned, page) : turned
    const lines = linesOfPage(marked, { width, height, transform, isMirrored })
    pages.push({ number, ...lines })
    const text = lines.lines.map((line) => line.text).join('')
    const isPicture = text.length < fewLetters && (await showsPicture(page))
    if (isPicture || hasSecretLetters(text)) imageOnlyPages.push(number)
    page.cleanup()
  }
  return { pages, imageOnlyPages, hasNews }
}

/** Some fonts say of no letter which one it is: it can be seen, and not read. */
function hasSecretLetters(text: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these stand in their place
  const secret = text.match(/[\u0000-\u001f\ue000-\uf8ff\ufffd]/g)?.length ?? 0
  // Others say wrong ones, and of those only some are no letters at all.
  const signs = text.match(/[^\p{L}\p{N}\s.,;:!?'"()–—“”’…·-]/gu)?.length ?? 0
  return secret > text.length / 5 || (secret > text.length / 100 && signs > text.length * 0.3)
}

const pictures = [OPS.paintImageXObject, OPS.paintInlineImageXObject, OPS.paintImageMaskXObject]

async function showsPicture(page: PDFPageProxy): Promise<boolean> {
  const { fnArray } = await page.getOperatorList()
  return fnArray.some((operation) => pictures.includes(operation))
}
