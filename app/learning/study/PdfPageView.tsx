import { useEffect, useRef, useState } from 'react'
import type { PassageArea } from '../../../protocol/learning/materials.ts'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { LoadFailureView } from '../kit/failures.tsx'
import { drawPdfPage } from './draw_pdf_page.ts'
import styles from './PdfPageView.module.css'

interface PdfPageViewProps {
  readonly notebookId: string
  readonly materialName: string
  /** From 1. */
  readonly page: number
  readonly highlights: readonly PassageArea[]
}

/** A page of a stored document, drawn when somebody looks at it. */
export function PdfPageView({ notebookId, materialName, page, highlights }: PdfPageViewProps) {
  const place = useRef<HTMLDivElement>(null)
  const [attempt, setAttempt] = useState(0)
  const [state, setState] = useState<{ readonly isDrawn?: boolean; readonly error?: unknown }>({})
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt draws it again
  useEffect(() => {
    const ending = new AbortController()
    const width = place.current?.clientWidth ?? 0
    drawPdfPage({ notebookId, materialName, page, width, signal: ending.signal }).then(
      (canvas) => {
        if (ending.signal.aborted) return
        place.current?.prepend(canvas)
        setState({ isDrawn: true })
      },
      (error) => {
        if (!ending.signal.aborted) setState({ error })
      },
    )
    return () => ending.abort()
  }, [notebookId, materialName, page, attempt])
  if (state.error !== undefined)
    return (
      <LoadFailureView
        error={state.error}
        onRetry={() => {
          setState({})
          setAttempt(attempt + 1)
        }}
      />
    )
  return (
    <div ref={place} className={styles.page} data-drawn={state.isDrawn} data-testid="source-figure">
      {state.isDrawn ? (
        highlights.map(({ left, top, right, bottom }) => (
          <span
            key={`${left} ${top}`}
            className={styles.highlight}
            style={{
              left: `${left * 100}%`,
              top: `${top * 100}%`,
              width: `${(right - left) * 100}%`,
              height: `${(bottom - top) * 100}%`,
            }}
          />
        ))
      ) : (
        <Spinner size={20} />
      )}
    </div>
  )
}
