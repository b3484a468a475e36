import { decodedPart } from '../../../../protocol/decoded_address.ts'
import { withoutFolders } from '../../../../protocol/download_name.ts'
import { bytesOfCodes, readSentText } from '../../../../protocol/sent_text.ts'
import type { DownloadStartRequest } from '../../../../protocol/web_view/web_view.ts'

/** What a document of the web is called before anybody has read it. */
export function documentTitle({ contentDisposition, suggestedFilename, url }: DownloadStartRequest): string {
  const suggested = withoutPdf(suggestedFilename?.trim() ?? '')
  return titleFromDisposition(contentDisposition ?? '') || suggested || titleFromUrl(url)
}

/** The first name that the server gives, without its ending. */
function titleFromDisposition(disposition: string): string | undefined {
  for (const part of disposition.split(';').slice(1)) {
    const [, key, value = ''] = /^\s*([^=]+?)\s*=\s*(.*?)\s*$/s.exec(part) ?? []
    const name = key?.toLowerCase()
    if (name !== 'filename' && name !== 'filename*') continue
    const text = name === 'filename' ? value : decodedPart(value.replace(/^.*?''/s, ''))
    const file = text.replace(/^"(.*)"$/s, '$1').trim()
    const title = withoutEnding(withoutFolders(file))
    if (title) return title
  }
  return undefined
}

function titleFromUrl(url: string): string {
  const { hostname = '', pathname = '' } = URL.parse(url) ?? {}
  const name = readSentText(bytesOfCodes(pathname.split('/').at(-1) ?? '', '%'))
  return withoutPdf(name.trim()) || hostname || url
}

/** For the file that a shared document becomes. */
export function pdfShareFileName(title: string): string {
  const name = title
    .trim()
    .replace(/[\\/:*?"<>|]/g, '_')
    .replace(/\s+/g, ' ')
  return /\.pdf$/i.test(name) ? name : `${name || 'document'}.pdf`
}

/** An address often ends in a number with a point in it. */
const withoutPdf = (name: string) => name.replace(/\.pdf$/i, '')

const withoutEnding = (name: string) => name.replace(/(?<=.)\.[^.]*$/s, '')
