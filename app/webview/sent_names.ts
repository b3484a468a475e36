import { bytesOfCodes, isUtf8, readSentText } from '../../protocol/sent_text.ts'
import type { DownloadStartRequest } from '../../protocol/web_view/web_view.ts'
import type { PageElement } from './page_layer.ts'
import type { VexlanWebViewController } from './page_view.ts'
import { answersOf } from './protection/page_requests.ts'

/** A page that is busy with itself must not hold up the question for a file. */
const patienceMs = 500

/** In which letters the page is written. */
export async function charsetOf(view: VexlanWebViewController): Promise<string | undefined> {
  const late = new Promise((resolve) => setTimeout(resolve, patienceMs))
  const charset = await Promise.race([view.evaluateJavascript('document.characterSet'), late]).catch(() => {})
  return typeof charset === 'string' ? charset : undefined
}

const bytesOf = (header: string) => Uint8Array.from(header, (letter) => letter.charCodeAt(0))
const withoutPassage = (url: string) => url.replace(/#.*/s, '')

/**
 * The names of files as older servers send them. What the engine tells of an answer lacks all letters that aren't UTF-8;
 * here each byte comes as one letter.
 */
export class SentNames {
  readonly #view: VexlanWebViewController
  /** Of the page that has opened the window. */
  readonly #openerCharset: (() => Promise<string | undefined>) | undefined
  /** By address. */
  readonly #older = new Map<string, Uint8Array>()

  constructor(
    view: VexlanWebViewController,
    element: PageElement,
    openerCharset: (() => Promise<string | undefined>) | undefined,
  ) {
    this.#view = view
    this.#openerCharset = openerCharset
    answersOf(element, ['main-frame', 'sub-frame', 'other']).addEventListener(
      'headersreceived',
      ({ request: { url }, response: { headers } }) => {
        const sent = bytesOf(headers.get('content-disposition') ?? '')
        if (isUtf8(sent)) this.#older.delete(url)
        else this.#older.set(url, sent)
      },
    )
  }

  /** The request with what the server has really sent, in the letters of the page that has led there. */
  async complete(request: DownloadStartRequest): Promise<DownloadStartRequest> {
    const { url, contentDisposition = '', textEncodingName } = request
    if (!/^https?:/i.test(url)) return request
    const sent = this.#older.get(withoutPassage(url))
    if (!sent && [url, contentDisposition].every((text) => isUtf8(bytesOfCodes(text, '%')))) return request
    const ofPage = this.#view.getUrl() === undefined ? this.#openerCharset?.() : charsetOf(this.#view)
    const charset = (await ofPage) ?? textEncodingName
    return {
      ...request,
      textEncodingName: textEncodingName ?? charset,
      ...(sent && { contentDisposition: readSentText(sent, { charset }) }),
    }
  }
}
