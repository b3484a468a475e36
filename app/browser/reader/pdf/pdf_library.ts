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

/** Left to itself the library finds no worker that the window would run, and does all the work in the window's own thread. */
export function startPdfWorker(): Worker {
  const { trustedTypes } = globalThis as unknown as { trustedTypes: TrustedTypes }
  policy ??= trustedTypes.createPolicy('pdf-worker', { createScriptURL: (address) => address })
  return new Worker(policy.createScriptURL('/pdf/worker.js'), { type: 'module' })
}
