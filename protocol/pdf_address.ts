import { decodedPart } from './decoded_address.ts'

const place = 'vexlan://pdf-viewer/'
const schemes = { network: /^https?:$/, local: /^file:$/ } as const

/** Under which a tab shows a document, also after a restart. */
export interface PdfViewerAddress {
  readonly kind: keyof typeof schemes
  /** Where the document lies. Of one that a page has made itself, only the site is known. */
  readonly source: string
  readonly title: string
  /** Another one for every document that the source alone doesn't give again: for the answers to forms, too. */
  readonly answer?: string | undefined
}

export function pdfViewerUrl({ kind, source, title, answer }: PdfViewerAddress): string {
  const query = new URLSearchParams({ source, title, ...(answer !== undefined && { answer }) })
  return `${place}${kind}?${query}`
}

/** Nothing for every other address, and for one that names no document. */
export function parsePdfViewerUrl(text: string): PdfViewerAddress | undefined {
  const url = URL.parse(text.trim())
  if (url?.protocol !== 'vexlan:' || url.host !== 'pdf-viewer') return undefined
  const [, kind] = /^\/(network|local)$/.exec(url.pathname) ?? []
  const source = url.searchParams.get('source') ?? ''
  const title = url.searchParams.get('title')?.trim()
  const scheme = URL.parse(source)?.protocol
  if (!isKind(kind) || !title || !scheme || !schemes[kind].test(scheme)) return undefined
  return { kind, source, title, answer: url.searchParams.get('answer') ?? undefined }
}

/** The address of a site has no path, not even the slash that every address on a server has. */
export function isMadeByPage({ source }: PdfViewerAddress): boolean {
  return URL.parse(source)?.origin === source
}

/**
 * Where a tab shows a document of this computer, by its `file:` address; nothing for other files. For addresses that a
 * person or the system hands in: no page may open what lies here.
 */
export function pdfViewerUrlOf(fileUrl: string): string | undefined {
  // A name may have a sign in it that begins a code elsewhere.
  const url = URL.parse(fileUrl.trim().replace(/%(?![\da-f]{2})/gi, '%25'))
  if (url?.protocol !== 'file:') return undefined
  const [, name] = /([^/]+)\.pdf$/i.exec(url.pathname) ?? []
  return name && pdfViewerUrl({ kind: 'local', source: url.href, title: decodedPart(name).trim() || 'PDF' })
}

/** For the path of a file, as the system writes it. */
export function fileUrlOf(path: string): string {
  const parts = /^[a-z]:\\/i.test(path) ? ['', ...path.split('\\')] : path.split('/')
  return `file://${parts.map(encodeURIComponent).join('/')}`
}

/** The document's own address in place of the viewer's, for whoever shows it, keeps it or passes it on. */
export function withoutPdfViewer(url: string): string {
  const address = url.startsWith(place) ? parsePdfViewerUrl(url) : undefined
  return address?.kind === 'network' ? address.source : url
}

/** What a person reads and copies. It leads back to the document only when they open it themselves. */
export function addressToRead(url: string): string {
  return (url.startsWith(place) ? parsePdfViewerUrl(url)?.source : undefined) ?? url
}

const wantedMark = '#vexlan-document'

/** The address of a document that a page has made itself, for whoever wants to read it rather than have its file. */
export function toRead(blobUrl: string): string {
  return blobUrl + wantedMark
}

export function isToRead(url: string): boolean {
  return url.startsWith('blob:') && url.endsWith(wantedMark)
}

function isKind(text: string | undefined): text is PdfViewerAddress['kind'] {
  return text === 'network' || text === 'local'
}
