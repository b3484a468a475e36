import { useAtomValue } from 'jotai'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { browserTabProvider } from '../../tabs/open_tabs.ts'
import { TabIcon } from '../../tabs/TabIcon.tsx'
import { displayText } from '../../tabs/tab_state.ts'
import styles from './PdfPicture.module.css'
import type { PdfDocument } from './pdf_document.ts'

interface PdfPictureProps {
  readonly document: PdfDocument
  readonly tabId: string
  /** The pages themselves will be seen here. */
  readonly isComing: boolean
}

/** What was last seen of a document, until its pages are there. */
export function PdfPicture({ document, tabId, isComing }: PdfPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const view = useAtomValue(document.viewProvider)
  const [isDrawn, setDrawn] = useState(false)
  // On a card the document may be open elsewhere.
  const [seen] = useState(() => document.view?.takePicture())
  const picture = seen ?? document.picture
  useEffect(() => {
    setDrawn(false)
    let isWanted = true
    void view?.isDrawn.then(() => isWanted && setDrawn(true))
    return () => {
      isWanted = false
    }
  }, [view])
  useLayoutEffect(() => {
    if (picture) canvas.current?.getContext('2d')?.drawImage(picture, 0, 0)
  }, [picture])
  if (isComing && isDrawn) return undefined
  if (picture)
    return <canvas ref={canvas} className={styles.picture} width={picture.width} height={picture.height} />
  return isComing ? <div className={styles.unseen} /> : <UnseenPdf tabId={tabId} />
}

/** Nobody has looked at it since the browser has started. */
export function UnseenPdf({ tabId }: { readonly tabId: string }) {
  const state = useAtomValue(browserTabProvider(tabId))
  return (
    <div className={styles.unseen}>
      <TabIcon state={state} size={56} />
      {displayText(state)}
    </div>
  )
}
