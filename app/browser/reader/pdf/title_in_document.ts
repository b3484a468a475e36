import type { PDFDocumentProxy } from 'pdfjs-dist'
import { cutText, longest } from '../../../../protocol/page_lengths.ts'

/** What the document calls itself. Nothing where the name of its file says more. */
export async function titleInDocument(document: PDFDocumentProxy): Promise<string | undefined> {
  const { info, metadata } = await document.getMetadata()
  const stored = [(info as { readonly Title?: unknown }).Title, metadata?.get('dc:title')]
  return stored.map((title) => (typeof title === 'string' ? meantTitle(title) : undefined)).find(Boolean)
}

/** Most programs store something by themselves, which nobody means as a title. */
const leftByPrograms = [
  /^Microsoft \w+ - /i,
  // An address, a path, a piece of a web page or of the document's own language.
  /^(?:[a-z][\w+.-]*:\/\/|[a-z]:[\\/]|[\\/~<])/i,
  // The file that it was made from, as in "notes.docx - Google Docs".
  /\.(?:docx?|dvi|eps|html?|indd|key|md|odp|ods|odt|pages|pdf|pptx?|ps|pub|qxd|rtf|tex|txt|wpd|xlsx?|xml)(?: [-[(].*)?$/i,
  /^(?:arxiv|doi|isbn|issn|pii)\b\W*\S*\d\S*$/i,
  /^(?:book|document|drawing|layout|(?:powerpoint )?presentation|scan|sheet|slide|template|title|untitled)[ _-]*\d*$/i,
  /^(?:无标题|未命名|没有幻灯片标题|(?:新建 ?)?(?:Microsoft )?(?:Word |PowerPoint )?(?:文档|演示文稿|幻灯片)) *\d*$/i,
]

/** Signs that were read with the wrong table, or that nobody could read. */
const isGarbled = /[\xa1-\xff]{4}|\?{3}|[\p{Co}\ufff0-\uffff]/u
const hasWord = /\p{L}{3}|\p{Lo}{2}/u
/** Such as "IJEL" or "04GreedyII": a word is one that somebody would begin a line with. */
const isCode = /^(?!\p{Lu}[\p{L}-]*\p{Ll}[\p{L}-]*$)[^\s\p{Lo}]+$/u

export function meantTitle(stored: string): string | undefined {
  const title = withItsLetters(stored)
    .replace(/[\p{Bidi_Control}\ufeff]/gu, '')
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .trim()
  const isMeant =
    hasWord.test(title) &&
    !isCode.test(title) &&
    !isGarbled.test(title) &&
    !leftByPrograms.some((pattern) => pattern.test(title))
  return isMeant ? cutText(title, longest.title) : undefined
}

/** The signs of the format's own table from 0x80 on, where it differs from Unicode's. */
const ownSigns = '•†‡…—–ƒ⁄‹›−‰„“”‘’‚™ﬁﬂŁŒŠŸŽıłœšž\x9f€'

/** Many programs store UTF-8 without saying so. */
function withItsLetters(stored: string): string {
  const codes = Array.from(stored, (sign) => {
    const own = ownSigns.indexOf(sign)
    return own < 0 ? sign.charCodeAt(0) : 0x80 + own
  })
  if (codes.some((code) => code > 0xff)) return stored
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(Uint8Array.from(codes))
  } catch {
    return stored
  }
}
