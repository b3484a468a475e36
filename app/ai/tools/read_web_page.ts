import type { PageText } from '../../../protocol/window_tools.ts'
import { readPageText } from './page_text.ts'
import { readDocument } from './read_document.ts'
import { readUnseenPage } from './unseen_page.ts'

export function readWebPage({ url }: { readonly url: string }, signal: AbortSignal): Promise<PageText> {
  return readUnseenPage(url, signal, {
    page: readPageText,
    file: (request, file) => readDocument(request, file, signal),
  })
}
