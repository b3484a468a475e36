import { useAtomValue } from 'jotai'
import { ChevronDown, ChevronUp, Highlighter, PanelRight, RotateCwSquare } from 'lucide-react'
import { type KeyboardEvent, useEffect, useState } from 'react'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { type ThresholdMotionController, useMotionStyle, useWhile } from '../../../design/motion/motion.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations, pair, useTexts } from '../../../l10n/l10n.ts'
import styles from './PdfToolbar.module.css'
import type { PdfDocument } from './pdf_document.ts'
import type { PdfView } from './pdf_view.ts'
import { ReadingProgress } from './ReadingProgress.tsx'
import { usePdfPage } from './use_pdf_page.ts'

interface PdfToolbarProps {
  readonly document: PdfDocument
  /** 0 while it is there, 1 when only a line is left. */
  readonly motion: ThresholdMotionController
  readonly isSidebarOpen: boolean
  readonly onSidebarToggled: () => void
}

const clamp = (value: number) => Math.min(Math.max(value, 0), 1)

export function PdfToolbar({ document, motion, isSidebarOpen, onSidebarToggled }: PdfToolbarProps) {
  const texts = useTexts().browser.pdfViewer
  const view = useAtomValue(document.viewProvider)
  const { page, count } = usePdfPage(document)
  const isAway = useWhile(motion, (collapse) => collapse > 0.5)
  const bar = useMotionStyle([motion], (collapse) => ({
    translate: `0 ${-14 * clamp(collapse)}px`,
    opacity: clamp(1 - 1.6 * clamp(collapse)),
  }))
  const line = useMotionStyle([motion], (collapse) => ({ opacity: clamp((clamp(collapse) - 0.55) / 0.45) }))
  return (
    <>
      <div
        ref={bar}
        role="toolbar"
        className={styles.toolbar}
        inert={isAway}
        data-testid="vexlan-pdf-toolbar"
        onFocus={() => motion.settleTo(0)}
      >
        <CircleIconButton
          icon={ChevronUp}
          size={40}
          iconSize={18}
          background="transparent"
          tooltip={currentTranslations().browser.reader.previous}
          data-testid="vexlan-pdf-previous-page"
          onPressed={view && page > 0 ? () => view.goToPage(page - 1) : undefined}
        />
        <PageField
          page={page}
          count={count}
          onChosen={(chosen) => view?.goToPage(chosen)}
          onLeft={() => view?.focus()}
        />
        <span className={styles.count} data-testid="vexlan-pdf-page-count">
          / {count ?? '-'}
        </span>
        <CircleIconButton
          icon={ChevronDown}
          size={40}
          iconSize={18}
          background="transparent"
          tooltip={currentTranslations().browser.reader.next}
          data-testid="vexlan-pdf-next-page"
          onPressed={
            view && count !== undefined && page + 1 < count ? () => view.goToPage(page + 1) : undefined
          }
        />
        <div className={styles.tools}>
          <CircleIconButton
            icon={Highlighter}
            size={40}
            iconSize={18}
            background="transparent"
            tooltip={pair('突出显示所选文字', 'Highlight Selected Text')}
            data-testid="vexlan-pdf-highlight"
            onPressed={view && (() => highlight(view))}
          />
          <CircleIconButton
            icon={RotateCwSquare}
            size={40}
            iconSize={18}
            background="transparent"
            tooltip={pair('顺时针旋转', 'Rotate Clockwise')}
            data-testid="vexlan-pdf-turn"
            onPressed={view && (() => view.turn('clockwise'))}
          />
          <CircleIconButton
            icon={PanelRight}
            size={40}
            iconSize={18}
            background="transparent"
            className={styles.sidebarToggle}
            tooltip={isSidebarOpen ? texts.hideSidebar : texts.showSidebar}
            aria-expanded={isSidebarOpen}
            data-testid="vexlan-pdf-sidebar-toggle"
            onPressed={onSidebarToggled}
          />
        </div>
      </div>
      <button
        ref={line}
        type="button"
        className={styles.line}
        inert={!isAway}
        aria-label={pair('显示工具栏', 'Show Toolbar')}
        onClick={() => motion.settleTo(0)}
      >
        <ReadingProgress fraction={count ? clamp((page + 1) / count) : 0} />
      </button>
    </>
  )
}

function highlight({ marks }: PdfView): void {
  const { obstacle } = marks
  if (!obstacle) void marks.add()
  else
    showBrowserToast(
      Highlighter,
      obstacle === 'tooLong'
        ? pair('所选文字太长，请分段突出显示。', 'This is too long to highlight at once. Select less of it.')
        : pair('请先选择要突出显示的文字。', 'Select the text to highlight first.'),
    )
}

interface PageFieldProps {
  readonly page: number
  readonly count: number | undefined
  readonly onChosen: (page: number) => void
  readonly onLeft: () => void
}

/** The page that is read. What is typed here counts once it is entered, if there is such a page. */
function PageField({ page, count, onChosen, onLeft }: PageFieldProps) {
  const [typed, setTyped] = useState<string>()
  useEffect(() => {
    if (count === undefined) setTyped(undefined)
  }, [count])
  const submit = ({ key, currentTarget, nativeEvent }: KeyboardEvent<HTMLInputElement>) => {
    if (nativeEvent.isComposing) return
    if (key !== 'Enter' && key !== 'Escape') return
    const wanted = Number(typed)
    currentTarget.blur()
    onLeft()
    if (key === 'Enter' && typed && count !== undefined && wanted >= 1 && wanted <= count)
      onChosen(wanted - 1)
  }
  return (
    <span className={styles.indicator} data-testid="vexlan-pdf-page-indicator">
      <input
        className={styles.field}
        value={typed ?? page + 1}
        inputMode="numeric"
        enterKeyHint="go"
        autoComplete="off"
        disabled={count === undefined}
        aria-label={pair('页码', 'Page')}
        data-testid="vexlan-pdf-page-input"
        // What is typed after a press is the whole number. The engine would put the caret there instead.
        onMouseDown={(event) => {
          event.preventDefault()
          event.currentTarget.focus()
          event.currentTarget.select()
        }}
        onChange={({ target }) => setTyped(target.value.replace(/\D/g, ''))}
        onKeyDown={submit}
        onBlur={() => setTyped(undefined)}
      />
    </span>
  )
}
