import { useAtomValue } from 'jotai'
import { type SyntheticEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { store } from '../../platform/store.ts'
import { within } from '../../userscripts/runtime/time_limit.ts'
import { fillFromTop } from '../../webview/fill_from_top.ts'
import { pageAreaProvider } from '../chrome/page_area.ts'
import { cardPictures } from '../overview/pictures/card_pictures.ts'
import { findTabPicture } from '../pages/pictures/tab_picture.ts'
import { browserTabProvider, findTab } from '../tabs/open_tabs.ts'
import styles from './TabSurface.module.css'

const longestWaitMs = 1000
const nextFrame =
  'await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))'

/** The tab's picture, over its live page until that is drawn, and in its place while there is none. */
export function PageCover({ tabId }: { readonly tabId: string }) {
  const { isPainted, executionPhase } = useAtomValue(browserTabProvider(tabId))
  const hasPage = isPainted && executionPhase === 'active'
  // One that is in front already needs no cover when it begins to move.
  const [isDrawn, setDrawn] = useState(() => hasPage && (findTab(tabId)?.isPageShown ?? false))
  useEffect(() => {
    if (!hasPage) return setDrawn(false)
    const page = findTab(tabId)?.page
    let isWanted = true
    const uncover = () => {
      if (isWanted) setDrawn(true)
    }
    // A page that was hidden takes a while to be seen, and a frozen one needs to wake first.
    within<unknown>(longestWaitMs, page?.callAsyncJavaScript(nextFrame) ?? Promise.resolve()).then(
      uncover,
      uncover,
    )
    return () => {
      isWanted = false
    }
  }, [hasPage, tabId])
  return isDrawn ? undefined : <Picture tabId={tabId} />
}

/** Of the card until the whole picture is there, which takes a while. */
function Picture({ tabId }: { readonly tabId: string }) {
  const [source, setSource] = useState<string>()
  const [fits, setFits] = useState<boolean>()
  const cover = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const small = cardPictures.copyOf(tabId)
    if (!small) return
    const area = store.get(pageAreaProvider)
    // As wide as what the card shows of the page.
    small.style.width = `${(100 * small.width) / (area.width * fillFromTop(area, small))}%`
    cover.current?.prepend(small)
    return () => small.remove()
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
  const compare = ({ currentTarget: picture }: SyntheticEvent<HTMLImageElement>) => {
    const scale = store.get(pageAreaProvider).width / (picture.naturalWidth / devicePixelRatio)
    setFits(Math.abs(scale - 1) < 0.1)
  }
  return (
    <div ref={cover} className={styles.cover} data-fits={fits}>
      {source && <img src={source} alt="" onLoad={compare} />}
    </div>
  )
}
