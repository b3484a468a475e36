import { noteFirstPage } from '../../../platform/first_page.ts'
import type { WebViewNews } from '../../../webview/web_view_events.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import type { Clock } from './clock.ts'

/** A blank page, or one that takes its time, is shown as it is after that. */
const limitMs = 1000

const painted = `await new Promise((resolve) => {
  new PerformanceObserver((list) => {
    if (list.getEntriesByName('first-contentful-paint').length > 0) resolve()
  }).observe({ type: 'paint', buffered: true })
})`

/** Says when a woken tab's page has something to see. Until then its picture can stand in its place. */
export function followFirstPaint(tab: BrowserTabRuntime, clock: Clock): Partial<WebViewNews> {
  const show = () => {
    tab.update({ isPainted: true })
    noteFirstPage()
  }
  return {
    onWebViewCreated(view) {
      if (tab.page !== view) return
      tab.update({ isPainted: false })
      const callOff = clock.callAfter(limitMs, show)
      tab.pageLifetime.addEventListener('abort', callOff)
    },
    onPageCommitVisible(view) {
      if (tab.state.isPainted) return
      view.callAsyncJavaScript(painted).then(
        ({ error }) => {
          // Another document may have come in its place, or another page.
          if (error === undefined && tab.page === view) show()
        },
        () => {},
      )
    },
  }
}
