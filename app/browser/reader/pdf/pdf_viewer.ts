/** Documents: they open in the tab that leads to them, as a step of its history. */
import { FileUp } from 'lucide-react'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { siteTools } from '../../chrome/menus/page_menu.ts'
import { ownPages } from '../../tabs/OwnPage.tsx'
import { ownPageLoads } from '../../tabs/own_page_loads.ts'
import { presentationProvider } from '../presentation/presentation.ts'
import { holdsEntries, reloadPdf, stopPdf } from './load_pdf.ts'
import { PdfViewerPage } from './PdfViewerPage.tsx'
import './arriving_pdfs.ts'
import './open_local_pdf.ts'
import './pdf_presentation.ts'

ownPages.add('pdfViewer', PdfViewerPage)
ownPageLoads.add('pdfViewer', { reload: reloadPdf, stop: stopPdf, holdsChanges: holdsEntries })

siteTools.add('browser-page-share-pdf-action', (get) => {
  const { share } = get(presentationProvider)
  const title = currentTranslations().browser.pageMenu.popup.sharePdf
  return share && 'save' in share ? { title, icon: FileUp, onSelected: share.save } : undefined
})
