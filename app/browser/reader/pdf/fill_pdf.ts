import type { PDFDocumentProxy } from 'pdfjs-dist'
import { drawField, type TextField } from './drawn_field.ts'
import { DrawnLetters } from './drawn_letters.ts'
import { PdfAddition } from './pdf_addition.ts'
import { isMark, type PdfEntry, putEntries } from './pdf_entries.ts'

/** The document as a file, with what was entered behind all that it has: signatures hold for the part before. */
export async function fillPdf(
  document: PDFDocumentProxy,
  entries: readonly PdfEntry[],
  size: number,
): Promise<Uint8Array<ArrayBuffer>> {
  await putEntries(document, entries)
  const filled = await document.saveDocument()
  const addition = new PdfAddition(filled, size)
  if (!addition.isOpen) return filled
  // The library writes a text, but not how it looks, where the document has no letters for it.
  const unseen = new Map(
    entries.flatMap((entry) => {
      if (isMark(entry)) return []
      const { id, value } = entry
      const text = [value].flat().join()
      const isUnseen =
        text !== '' &&
        typeof value !== 'boolean' &&
        !/\/AP <</.test(addition.find(Number.parseInt(id, 10)) ?? '/AP <<')
      return isUnseen ? [[id, text]] : []
    }),
  )
  if (unseen.size === 0) return filled
  const letters = new DrawnLetters()
  const written: { readonly number: number; readonly box: string; readonly drawing: string }[] = []
  for (let page = 1; page <= document.numPages; page++) {
    const fields: TextField[] = await (await document.getPage(page)).getAnnotations()
    for (const field of fields) {
      const text = unseen.get(field.id)
      if (text !== undefined)
        written.push({ number: Number.parseInt(field.id, 10), ...drawField(field, text, letters) })
    }
  }
  const fonts = await letters.addTo(addition)
  for (const { number, box, drawing } of written) {
    const look = await addition.addStream(
      `/Type /XObject /Subtype /Form ${box} /Resources << ${fonts} >>`,
      drawing,
    )
    addition.put(number, `${addition.find(number)?.slice(0, -2)} /AP << /N ${look} >> >>`)
  }
  // Others would draw every field anew, with the letters that they have.
  const redraw = '/NeedAppearances true'
  const form = addition.numberOf(redraw)
  if (form !== undefined) addition.put(form, `${addition.find(form)?.replace(redraw, '')}`)
  return addition.finish()
}
