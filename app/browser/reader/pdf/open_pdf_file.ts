import type { PDFDocumentProxy } from 'pdfjs-dist'
import { localDocuments } from '../../../../protocol/host_channels.ts'
import type { OpenedFile } from '../../../../protocol/page_files.ts'
import { pageViewCommands } from '../../../../protocol/page_views.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { loadPdfLibrary, type PdfLibrary, startPdfWorker } from './pdf_library.ts'

/** A document that the library has open. It takes a lot of memory, which goes back only with `close`. */
export interface OpenPdf {
  readonly library: PdfLibrary
  readonly document: PDFDocumentProxy
  close(): void
}

interface OpenOptions {
  /** Ends the opening as well. */
  readonly signal: AbortSignal
  /** Where the document lies, for links that don't say it. */
  readonly url?: string
  /** `isWrong`: there was one already. */
  askForPassword(isWrong: boolean): Promise<string>
  /** The file has gone. */
  readonly onLost: () => void
}

const folder = new URL('/pdf/', globalThis.location?.href ?? 'about:blank')
const resources = {
  cMapUrl: new URL('cmaps/', folder).href,
  iccUrl: new URL('iccs/', folder).href,
  standardFontDataUrl: new URL('standard_fonts/', folder).href,
  wasmUrl: new URL('wasm/', folder).href,
}
const pieceBytes = 2 ** 18

let spareWorker: Worker | undefined

/** While a document is still coming, there is time for what takes long without it. */
export function prepareToOpenPdf(): void {
  void loadPdfLibrary()
  spareWorker ??= startPdfWorker()
}

/** None when whoever cleans up has taken it. */
export async function findPdfFile(file: string): Promise<OpenedFile | undefined> {
  return (await callHost(pageViewCommands.openKeptFile, file)) ?? (await callHost(localDocuments.open, file))
}

export async function openPdfFile(
  file: OpenedFile,
  { signal, url, askForPassword, onLost }: OpenOptions,
): Promise<OpenPdf> {
  const library = await loadPdfLibrary()
  signal.throwIfAborted()
  const worker = spareWorker ?? startPdfWorker()
  spareWorker = undefined
  const task = library.getDocument({
    ...resources,
    ...(url !== undefined && { docBaseUrl: url }),
    worker: library.PDFWorker.create({ port: worker }),
    range: piecesOf(file, library, { signal, onLost }),
    rangeChunkSize: pieceBytes,
    // The rest of the file is read when somebody comes to it.
    disableAutoFetch: true,
    disableStream: true,
  })
  const close = () => {
    void task.destroy().finally(() => worker.terminate())
  }
  signal.addEventListener('abort', close, { once: true })
  task.onPassword = async (enter: (password: string) => void, reason: number) =>
    enter(await askForPassword(reason === library.PasswordResponses.INCORRECT_PASSWORD))
  try {
    return { library, document: await task.promise, close }
  } catch (error) {
    close()
    throw error
  }
}

/** Without a person: nobody is asked for a password, and it is open only as long as somebody reads in it. */
export async function readInPdf<T>(
  { password, ...file }: OpenedFile & { readonly password?: string | undefined },
  signal: AbortSignal,
  read: (pdf: OpenPdf) => Promise<T>,
): Promise<T> {
  const reading = new AbortController()
  const ended = Promise.withResolvers<never>()
  const either = AbortSignal.any([signal, reading.signal])
  either.addEventListener('abort', () => ended.reject(either.reason), { once: true })
  const opening = openPdfFile(file, {
    signal: either,
    askForPassword(isWrong) {
      if (password !== undefined && !isWrong) return Promise.resolve(password)
      reading.abort(new Error('the document is locked'))
      return new Promise(() => {})
    },
    onLost: () => reading.abort(),
  })
  try {
    return await Promise.race([opening.then(read), ended.promise])
  } finally {
    reading.abort()
  }
}

/** The same for one that is no file. */
export async function readInPdfBytes<T>(
  data: Uint8Array,
  read: (pdf: Omit<OpenPdf, 'close'>) => Promise<T>,
): Promise<T> {
  const library = await loadPdfLibrary()
  const port = startPdfWorker()
  const task = library.getDocument({ ...resources, data, worker: library.PDFWorker.create({ port }) })
  try {
    return await read({ library, document: await task.promise })
  } finally {
    void task.destroy().finally(() => port.terminate())
  }
}

/** The host reads them from the disk: a whole file at once would hold the window up. */
function piecesOf(
  { path, size }: OpenedFile,
  { PDFDataRangeTransport }: PdfLibrary,
  { signal, onLost }: Pick<OpenOptions, 'signal' | 'onLost'>,
) {
  return new (class extends PDFDataRangeTransport {
    override requestDataRange(from: number, to: number): void {
      const read = async () => {
        const piece = await fetch(`${path}?${new URLSearchParams({ from: `${from}`, to: `${to}` })}`, {
          signal,
        })
        if (piece.ok) this.onDataRange(from, new Uint8Array(await piece.arrayBuffer()))
        else onLost()
      }
      read().catch((error) => {
        if (!signal.aborted) reportError(error)
      })
    }
  })(size, null)
}
