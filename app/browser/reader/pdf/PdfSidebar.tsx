import { useAtomValue } from 'jotai'
import { CircleAlert, RefreshCw } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { SegmentedTabStrip } from '../../../design/controls/SegmentedTabStrip.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { AppLogger } from '../../../telemetry/app_logger.ts'
import { PdfOutlineTree } from './PdfOutlineTree.tsx'
import { PdfPageList } from './PdfPageList.tsx'
import styles from './PdfSidebar.module.css'
import type { PdfDocument } from './pdf_document.ts'
import { type PdfOutlineNode, readOutline } from './pdf_outline.ts'
import { usePdfPage } from './use_pdf_page.ts'

type Outline = readonly PdfOutlineNode[] | 'failed' | undefined

/** The ways to other pages of a document: by its headings, if it has any, and by number. */
export function PdfSidebar({ document }: { readonly document: PdfDocument }) {
  const texts = useTexts()
  const view = useAtomValue(document.viewProvider)
  const { page, count = 0 } = usePdfPage(document)
  const [outline, setOutline] = useState<Outline>()
  const [isOutlineChosen, setOutlineChosen] = useState(true)
  const isWanted = view !== undefined && outline === undefined
  useEffect(() => {
    if (!isWanted) return
    let isStillWanted = true
    const show = (found: Outline) => {
      if (isStillWanted) setOutline(found)
    }
    readOutline(view.pdf.document).then(show, (error) => {
      AppLogger.log('debug', 'pdf_outline_load_failed', { scope: 'PdfSidebarOutline', error })
      if (isStillWanted) setOutlineChosen(false)
      show('failed')
    })
    return () => {
      isStillWanted = false
    }
  }, [isWanted, view])
  const nodes =
    Array.isArray(outline) && outline.length > 0 ? (outline as readonly PdfOutlineNode[]) : undefined
  const isOutlineShown = nodes !== undefined && isOutlineChosen
  const goTo = useCallback(
    (chosen: number) => {
      view?.goToPage(chosen)
      view?.focus()
    },
    [view],
  )
  return (
    <div className={styles.sidebar} data-testid="vexlan-pdf-sidebar">
      {nodes && (
        <SegmentedTabStrip
          className={styles.mode ?? ''}
          segments={[
            { label: texts.browser.pdfViewer.outline, key: 'vexlan-pdf-sidebar-outline-segment' },
            { label: texts.browser.pdfViewer.pages, key: 'vexlan-pdf-sidebar-pages-segment' },
          ]}
          selectedIndex={isOutlineShown ? 0 : 1}
          onChanged={(index) => setOutlineChosen(index === 0)}
          data-testid="vexlan-pdf-sidebar-mode"
        />
      )}
      <div className={styles.panels}>
        <div className={styles.panel} data-side="start" data-shown={isOutlineShown} inert={!isOutlineShown}>
          {nodes && <PdfOutlineTree nodes={nodes} page={page} onChosen={goTo} />}
        </div>
        <div className={styles.panel} data-side="end" data-shown={!isOutlineShown} inert={isOutlineShown}>
          {outline === 'failed' && (
            <div role="alert" className={styles.failure} data-testid="vexlan-pdf-outline-error">
              <CircleAlert aria-hidden size={18} />
              <span>{texts.browser.pdfViewer.outlineLoadFailed}</span>
              <GlassActionButton
                icon={RefreshCw}
                label={texts.app.retry}
                background="transparent"
                data-testid="vexlan-pdf-outline-retry"
                onPressed={() => setOutline(undefined)}
              />
            </div>
          )}
          <PdfPageList page={page} count={count} onChosen={goTo} />
        </div>
      </div>
    </div>
  )
}
