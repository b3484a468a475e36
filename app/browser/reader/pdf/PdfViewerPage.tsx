import { atom, useAtomValue } from 'jotai'
import { useEffect, useMemo } from 'react'
import { PdfErrorView } from '../../../design/pieces/PdfErrorView.tsx'
import { browserTabProvider, findTab } from '../../tabs/open_tabs.ts'
import { surfaceUrl } from '../../tabs/tab_state.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import { ensurePdf, reloadPdf } from './load_pdf.ts'
import { UnseenPdf } from './PdfPicture.tsx'
import { PdfProgress } from './PdfProgress.tsx'
import { PdfReader } from './PdfReader.tsx'
import styles from './PdfViewerPage.module.css'
import type { PdfDocument } from './pdf_document.ts'
import { canRetry, pdfFailureText } from './pdf_failure.ts'
import { pdfOf } from './tab_documents.ts'

interface PdfViewerPageProps {
  readonly tabId: string
  readonly isOnCard?: boolean
}

/** A document in place of a web page. Only the one in front is open: it takes a lot of memory. */
export function PdfViewerPage({ tabId, isOnCard = false }: PdfViewerPageProps) {
  const url = surfaceUrl(useAtomValue(browserTabProvider(tabId)))
  const document = useAtomValue(useMemo(() => atom((get) => pdfOf(get, tabId, url)), [tabId, url]))
  const isInFront = useAtomValue(activeTabIdProvider) === tabId && !isOnCard
  useEffect(() => {
    const tab = findTab(tabId)
    if (isInFront && !document && tab) void ensurePdf(tab)
  }, [isInFront, document, tabId])
  return (
    <div className={styles.page} data-testid={`browser-pdf-viewer-tab-${tabId}`}>
      {document && <Content key={url} document={document} tabId={tabId} isInFront={isInFront} />}
      {!document && !isInFront && <UnseenPdf tabId={tabId} />}
    </div>
  )
}

interface ContentProps {
  readonly document: PdfDocument
  readonly tabId: string
  readonly isInFront: boolean
}

function Content({ document, tabId, isInFront }: ContentProps) {
  const content = useAtomValue(document.contentProvider)
  const retry = () => {
    const tab = findTab(tabId)
    if (tab) reloadPdf(tab)
  }
  if (content.state === 'failed') {
    const { failure } = content
    return <PdfErrorView message={pdfFailureText(failure)} onRetry={canRetry(failure) ? retry : undefined} />
  }
  if (content.state !== 'ready')
    return <PdfProgress fraction={content.state === 'coming' ? content.fraction : undefined} />
  return (
    <PdfReader
      key={content.file}
      document={document}
      file={content.file}
      tabId={tabId}
      isInFront={isInFront}
    />
  )
}
