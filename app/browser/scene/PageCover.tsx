import { useAtomValue } from 'jotai'
import { type SyntheticEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { store } from '../../platform/store.ts'
import { pageAreaProvider } from '../chrome/page_area.ts'
import { cardPictures } from '../overview/pictures/card_pictures.ts'
import { findTabPicture } from '../pages/pictures/tab_picture.ts'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import { untilDrawn } from './page_on_card.ts'
import { stage } from './stage.ts'
import styles from './TabSurface.module.css'

/** The tab's picture, over its live page until that is drawn, and in its place while there is none. */
export function PageCover({ tabId }: { readonly tabId: string }) {
  const { isPainted, executionPhase } = useAtomValue(browserTabProvider(tabId))
  const isOverPage = executionPhase === 'active'
  const hasPage = isPainted && isOverPage
  // One that is in front already needs no cover when it begins to move.
  const [isDrawn, setDrawn] = useState(() => hasPage && isInFront(tabId))
  const wasPainted = useRef(isPainted)
  useLayoutEffect(() => {
    const hasJustPainted = isPainted && !wasPainted.current
    wasPainted.current = isPainted
    if (!hasPage) return setDrawn(false)
    // Whoever waits for a page sees it as soon as it is there.
    if (hasJustPainted && isInFront(tabId)) return setDrawn(true)
    const page = findTab(tabId)?.page
    let isWanted = true
    void (page ? untilDrawn(page) : Promise.resolve()).then(() => {
      if (isWanted) setDrawn(true)
    })
    return () => {
      isWanted = false
    }
  }, [isPainted, hasPage, tabId])
  return isDrawn ? undefined : <Picture tabId={tabId} hasPage={hasPage} isOverPage={isOverPage} />
}

function isInFront(tabId: string): boolean {
  return findTab(tabId)?.isPageShown ?? false
}

interface PictureProps {
  readonly tabId: string
  readonly hasPage: boolean
  readonly isOverPage: boolean
}

/** Of the card until the whole picture is there, which takes a while. */
function Picture({ tabId, hasPage, isOverPage }: PictureProps) {
  const [source, setSource] = useState<string>()
  const [fits, setFits] = useState<boolean>()
  const cover = useRef<HTMLDivElement>(null)
  const small = useRef<HTMLCanvasElement>(undefined)
  useLayoutEffect(() => {
    const picture = cardPictures.copyOf(tabId)
    if (!picture) return
    small.current = picture
    picture.className = styles.small ?? ''
    // Not in the page's own size: it fills the frame, whatever shape that has on its way.
    cover.current?.closest(`.${styles.surface}`)?.append(picture)
    return () => picture.remove()
  }, [tabId])
  useEffect(() => {
    const tab = findTab(tabId)
    let isWanted = true
    void (tab && findTabPicture(tab))?.then((address) => {
      if (isWanted) setSource(address)
    })
    return () => {
      isWanted = false
    }
  }, [tabId])
  const hasFailed = useRef(false)
  /** The latest can be read only once, and somebody was first. */
  const showStored = async () => {
    const tab = findTab(tabId)
    if (!tab || hasFailed.current) return
    hasFailed.current = true
    setSource(await findTabPicture(tab, { isStored: true }))
  }
  const compare = ({ currentTarget: picture }: SyntheticEvent<HTMLImageElement>) => {
    const scale = store.get(pageAreaProvider).width / (picture.naturalWidth / devicePixelRatio)
    const isSameSize = Math.abs(scale - 1) < 0.1
    setFits(isSameSize)
    if (isSameSize) return
    // In a window of another size it would be a page for giants, or for dwarfs. Where the page must load first, that is
    // better than nothing.
    if (hasPage) small.current?.setAttribute('data-fades', '')
    stage.showLivePage(tabId)
  }
  return (
    <div ref={cover} className={styles.cover} data-fits={fits} data-over-page={isOverPage}>
      {source && <img src={source} alt="" onLoad={compare} onError={showStored} />}
    </div>
  )
}
