import { atom, useAtomValue } from 'jotai'
import type { PdfDocument } from './pdf_document.ts'

const firstPage = atom(0)

/** Where the document is read, also while it isn't open. Pages count from zero; their number may not be known yet. */
export function usePdfPage(document: PdfDocument): {
  readonly page: number
  readonly count: number | undefined
} {
  const view = useAtomValue(document.viewProvider)
  const page = useAtomValue(view?.pageProvider ?? firstPage)
  return { page: view ? page : document.place.page, count: document.pageCount }
}
