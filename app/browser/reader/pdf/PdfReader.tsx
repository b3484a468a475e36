import { useAtomValue } from 'jotai'
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { easeOutCubic, ThresholdMotionController, useMotionStyle } from '../../../design/motion/motion.ts'
import { browserPageFindProvider } from '../../find/page_find_service.ts'
import { onSystemBack } from '../../pages/fullscreen/system_back.ts'
import { PdfPassword } from './PdfPassword.tsx'
import { PdfPicture } from './PdfPicture.tsx'
import styles from './PdfReader.module.css'
import { PdfSidebar } from './PdfSidebar.tsx'
import { PdfToolbar } from './PdfToolbar.tsx'
import type { PdfDocument } from './pdf_document.ts'
import { readingGestures } from './reading_gestures.ts'
import { followTurnKeys } from './turn_keys.ts'
import { useOpenPdf } from './use_open_pdf.ts'
import { followZoomGestures } from './zoom_gestures.ts'
import './pdf_pages.css'
import './pdf_fields.css'

interface PdfReaderProps {
  readonly document: PdfDocument
  readonly file: string
  readonly tabId: string
  readonly isInFront: boolean
}

/** Between the whole toolbar and the line that is left of it. */
const toolbarMotion = {
  thresholds: [0.5],
  transitions: {
    '0 -> 1': { bounce: 0.2, curve: easeOutCubic, durationMs: 260 },
    '1 -> 0': { bounce: 0.32, curve: easeOutCubic, durationMs: 320 },
  },
} as const

/** A whole document: its pages, where in it they are, and the ways to other places. */
export function PdfReader({ document, file, tabId, isInFront }: PdfReaderProps) {
  const pages = useRef<HTMLDivElement>(null)
  const question = useOpenPdf({ document, file: isInFront ? file : undefined, tabId, container: pages })
  const view = useAtomValue(document.viewProvider)
  const [isSidebarOpen, setSidebarOpen] = useState(false)
  const [toolbar] = useState(() => new ThresholdMotionController(toolbarMotion))
  useEffect(() => (view && pages.current ? followZoomGestures(pages.current, view) : undefined), [view])
  useEffect(() => view && followTurnKeys(view), [view])
  const gestures = useMemo(() => readingGestures(document, toolbar), [document, toolbar])
  const scrim = useRef<HTMLDivElement>(null)
  const closeOverlay = useEffectEvent(() => {
    const isOverPages = isSidebarOpen && scrim.current?.checkVisibility() === true
    if (isOverPages) setSidebarOpen(false)
    return isOverPages
  })
  const isSearched = useAtomValue(browserPageFindProvider).isOpen && isInFront
  useEffect(() => {
    if (isSearched) closeOverlay()
  }, [isSearched])
  useEffect(() => {
    if (!isInFront) return
    return onSystemBack('pdfSidebar', (cause) => {
      if (cause !== 'escape' || !closeOverlay()) return false
      view?.focus()
      return true
    })
  }, [isInFront, view])
  const strip = useMotionStyle([toolbar], (collapse) => ({
    height: `${Math.min(Math.max(52 - 44 * Math.min(Math.max(collapse, -0.08), 1.2), 4), 56)}px`,
  }))
  return (
    <div className={styles.reader}>
      <div ref={strip} className={styles.strip} data-page-bars>
        <PdfToolbar
          document={document}
          motion={toolbar}
          isSidebarOpen={isSidebarOpen}
          onSidebarToggled={() => setSidebarOpen(!isSidebarOpen)}
        />
      </div>
      <div className={styles.body}>
        <div className={styles.pane} data-testid="vexlan-pdf-render-pane">
          <div
            ref={pages}
            className={`${styles.pages} pdf-pages`}
            // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls with the keyboard
            tabIndex={0}
            {...gestures}
            data-testid="vexlan-pdf-render-surface"
          >
            <div className="pdfViewer" />
          </div>
          <PdfPicture document={document} tabId={tabId} isComing={isInFront} />
          {question && <PdfPassword question={question} />}
        </div>
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the button that has opened the sidebar closes it */}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the same */}
        <div
          ref={scrim}
          className={styles.scrim}
          data-shown={isSidebarOpen}
          data-testid="vexlan-pdf-sidebar-scrim"
          onClick={() => {
            setSidebarOpen(false)
            view?.focus()
          }}
        />
        <div className={styles.sidebar} data-shown={isSidebarOpen} data-page-bars inert={!isSidebarOpen}>
          <PdfSidebar document={document} />
        </div>
      </div>
    </div>
  )
}
