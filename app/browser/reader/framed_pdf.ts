import type { FramedPdf, FramedText } from '../../../protocol/framed_text.ts'
import type { ScriptedPage } from '../../userscripts/runtime/scripted_page.ts'
import { readInPdfBytes } from './pdf/open_pdf_file.ts'
import { PageTexts } from './pdf/page_texts.ts'
import { readAsArticle } from './pdf/pdf_presentation.ts'
import { paragraphsOf } from './reader/plain_paragraphs.ts'

/** Nothing where it has a password or no text, is broken, or has gone. */
export async function readFramedPdf(
  page: ScriptedPage,
  { pdfFrameId }: FramedPdf,
): Promise<FramedText | undefined> {
  try {
    const path = await page.openFramedPdf(pdfFrameId)
    if (path === undefined) return undefined
    const bytes = await (await fetch(path)).bytes()
    const { plainText, renderedContent } = await readInPdfBytes(bytes, (pdf) =>
      readAsArticle(new PageTexts(pdf), { url: '', title: '' }),
    )
    const paragraphs = paragraphsOf(plainText).filter(Boolean)
    const contentHtml = paragraphs.map((text) => `<p>${asHtml(text)}</p>`).join('\n')
    return { title: '', plainText, renderedContent, contentHtml, isArticle: true }
  } catch {
    return undefined
  }
}

const asHtml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
