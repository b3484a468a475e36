import type { SourceFigure } from '../../../protocol/learning/service.ts'
import { MarkdownTextView } from '../../design/markdown/MarkdownTextView.tsx'
import { PdfPageView } from './PdfPageView.tsx'
import styles from './SourceFigureView.module.css'

interface SourceFigureViewProps {
  readonly notebookId: string
  readonly materialName: string
  readonly figure: SourceFigure
}

/** The page that the words stand on, with the words marked. */
export function SourceFigureView({ notebookId, materialName, figure }: SourceFigureViewProps) {
  if (figure.tag === 'pdfPage')
    return (
      <PdfPageView
        notebookId={notebookId}
        materialName={materialName}
        page={figure.page}
        highlights={figure.highlights}
      />
    )
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: it holds text, which is read out
    <svg className={styles.frame} viewBox="0 0 600 800" data-testid="source-figure">
      <foreignObject width={600} height={800}>
        <div className={styles.page}>
          {figure.paragraphs.map(({ text, fontSize, isFocus }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a paragraph is its place
            <div key={at} className={styles.paragraph} data-focus={isFocus || undefined} style={{ fontSize }}>
              {text.startsWith('$$') ? <MarkdownTextView text={text} fontSize={fontSize} /> : text}
            </div>
          ))}
        </div>
      </foreignObject>
    </svg>
  )
}
