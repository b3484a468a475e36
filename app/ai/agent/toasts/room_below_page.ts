import { pageAreaProvider, setNoticeHeight, windowSizeProvider } from '../../../browser/chrome/page_area.ts'
import { store } from '../../../platform/store.ts'

/** Three lines of text. */
const noticeHeight = 88

/** For a toast that stays while the person works in the page: it must not lie on what they have to read there. */
export function takeRoomBelowPage(): () => void {
  const { style } = document.documentElement
  const place = () => {
    const area = store.get(pageAreaProvider)
    const below = store.get(windowSizeProvider).height - area.top - area.height - noticeHeight
    style.setProperty('--notice-room', `${Math.max(below, 0)}px`)
  }
  style.setProperty('--notice-height', `${noticeHeight}px`)
  setNoticeHeight(noticeHeight)
  place()
  const stop = store.sub(pageAreaProvider, place)
  return () => {
    stop()
    setNoticeHeight(0)
  }
}
