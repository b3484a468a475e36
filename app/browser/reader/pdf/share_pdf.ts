import { DownloadContentSource } from '../../../../protocol/downloads.ts'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { StateError } from '../../../platform/state_error.ts'
import { AppLogger } from '../../../telemetry/app_logger.ts'
import { browserDownloadService } from '../../downloads/download_service.ts'
import { tellDownloadStarted } from '../../downloads/show_download_manager.tsx'
import { pdfShareFileName } from './document_title.ts'
import { fillPdf } from './fill_pdf.ts'
import { findPdfFile, readInPdf } from './open_pdf_file.ts'
import type { PdfEntry } from './pdf_entries.ts'

const longestWritingMs = 60_000

interface SharedPdf {
  readonly url: string
  readonly title: string
  readonly file: string
  readonly isPrivate: boolean
  readonly password?: string | undefined
  readonly entries?: readonly PdfEntry[] | undefined
}

/** Puts a copy among the downloads, from where it goes wherever files go. Answers whether it is there. */
export async function sharePdf({ url, title, isPrivate, ...shared }: SharedPdf): Promise<boolean> {
  try {
    const created = await browserDownloadService.createDownload({
      url,
      fileName: pdfShareFileName(title),
      mimeType: 'application/pdf',
      contentSource: await contentOf(shared),
      isPrivate,
    })
    if (created.outcome === 'failure') throw created.error
    if (created.outcome !== 'success' || created.value.tag !== 'claimed')
      throw new StateError(pair('PDF 文件尚未准备好。', 'The PDF file is not ready to share.'))
    tellDownloadStarted(created.value.field0)
    return true
  } catch (error) {
    AppLogger.log('debug', 'share_current_presentation_failed', { scope: 'BrowserPageMenuSheet', error })
    await presentActionError(error, currentTranslations().browser.pageMenu.popup.sharePdfFailed)
    return false
  }
}

/** Byte for byte as it came, unless somebody has entered something. */
async function contentOf({ file, password, entries = [] }: Pick<SharedPdf, 'file' | 'password' | 'entries'>) {
  const found = entries.length > 0 ? await findPdfFile(file) : undefined
  if (!found) return DownloadContentSource.of.file({ field0: file })
  const signal = AbortSignal.timeout(longestWritingMs)
  const field0 = await readInPdf({ ...found, password }, signal, ({ document }) =>
    fillPdf(document, entries, found.size),
  )
  return DownloadContentSource.of.bytes({ field0 })
}
