import type * as Documents from 'pdfjs-dist'
import type * as Viewer from 'pdfjs-dist/web/pdf_viewer.mjs'

export type PdfLibrary = typeof Documents & typeof Viewer

let library: Promise<PdfLibrary> | undefined

/** Comes with the first document. */
export function loadPdfLibrary(): Promise<PdfLibrary> {
  library ??= load().catch((error) => {
    library = undefined
    throw error
  })
  return library
}

async function load(): Promise<PdfLibrary> {
  const documents = await import('pdfjs-dist')
  // The other half takes the first from there.
  Object.assign(globalThis, { pdfjsLib: documents })
  return { ...documents, ...(await import('pdfjs-dist/web/pdf_viewer.mjs')) }
}

interface TrustedTypes {
  createPolicy(
    name: string,
    rules: { createScriptURL: (address: string) => string },
  ): { createScriptURL(address: string): string }
}

let policy: ReturnType<TrustedTypes['createPolicy']> | undefined

/**
 * One reads a document, the other draws its pages. Left to itself the library finds none that the window would run, and
 * does all the work in the window's own thread.
 */
export interface PdfWorkers {
  readonly reader: Worker
  readonly painter: Worker
}

export function startPdfWorkers(): PdfWorkers {
  const { trustedTypes } = globalThis as unknown as { trustedTypes: TrustedTypes }
  policy ??= trustedTypes.createPolicy('pdf-worker', { createScriptURL: (address) => address })
  const [reader, painter] = ['/pdf/worker.js', '/pdf/renderer.js'].map(
    (address) =>
      new Worker((policy as NonNullable<typeof policy>).createScriptURL(address), { type: 'module' }),
  ) as [Worker, Worker]
  return { reader, painter }
}
