import { pdfViewerUrl } from '../../../../protocol/pdf_address.ts'
import { fileOpeners } from '../../downloads/file_openers.ts'
import { closeDownloadManager } from '../../downloads/show_download_manager.tsx'
import { openNewTabFromScreen } from '../../workspace/workspace.ts'
import { titleFromFile } from './document_title.ts'

fileOpeners.add('pdf', {
  isSpare: true,
  takes: (path) => /\.pdf$/i.test(path),
  open: async (path) => {
    closeDownloadManager()
    const source = `file://${path.split('/').map(encodeURIComponent).join('/')}`
    await openNewTabFromScreen(pdfViewerUrl({ kind: 'local', source, title: titleFromFile(path) }))
  },
})
