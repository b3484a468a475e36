import { throwFailure } from '../../core_bridge/runtime/repository_support.ts'
import { learningRepository } from '../learning_repository.ts'

interface PdfPagePlace {
  readonly notebookId: string
  readonly materialName: string
  /** From 1. */
  readonly page: number
  /** On the screen, in pixels. */
  readonly width: number
  readonly signal: AbortSignal
}

/** The document is open only as long as that takes. */
export async function drawPdfPage({ notebookId, materialName, page, width, signal }: PdfPagePlace) {
  const { openPdfFile } = await import('../../browser/reader/pdf/open_pdf_file.ts')
  const file = await learningRepository.openMaterialFile(notebookId, materialName)
  throwFailure(file)
  if (file.outcome !== 'success') throw new Error('the file was not opened')
  const { path, sizeBytes } = file.value
  const lost = Promise.withResolvers<never>()
  const pdf = await openPdfFile(
    { path, size: sizeBytes },
    {
      signal,
      askForPassword: async () => '',
      onLost: () => lost.reject(new Error('the file has gone')),
    },
  )
  const draw = async () => {
    const drawn = await pdf.document.getPage(page)
    const natural = drawn.getViewport({ scale: 1 })
    const viewport = drawn.getViewport({ scale: (width * devicePixelRatio) / natural.width })
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(viewport.width)
    canvas.height = Math.round(viewport.height)
    await drawn.render({ canvas, viewport }).promise
    return canvas
  }
  try {
    return await Promise.race([draw(), lost.promise])
  } finally {
    pdf.close()
  }
}
