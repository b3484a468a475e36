import { flushLog } from '../../../telemetry/app_logger.ts'
import type { WebViewNews } from '../../../webview/web_view_events.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { failureOfLostPage } from '../../tabs/load_failure.ts'
import { shownUrl } from '../../tabs/tab_state.ts'
import { recordPageEvent } from './lifecycle_journal.ts'

/** A page that is lost again so soon is lost by its own doing, whatever ended it. */
const soonMs = 60_000
const cameBackAtMs = new WeakMap<BrowserTabRuntime, number>()

/**
 * A page's process has ended. After a crash the tab says so and waits for a reload, since the page might crash again;
 * what the system has ended for its memory comes back as soon as somebody looks at it.
 */
export function followLostPages(tab: BrowserTabRuntime): Partial<WebViewNews> {
  return {
    onRenderProcessGone(view, { didCrash }) {
      recordPageEvent(tab, 'terminated', `原生进程退出 didCrash=${didCrash}`)
      void flushLog()
      if (tab.page !== view) return
      const { unfinishedWish } = tab.navigation
      const wasShown = tab.isPageShown
      const isLostAgain = performance.now() - (cameBackAtMs.get(tab) ?? -soonMs) < soonMs
      tab.putToSleep()
      if (unfinishedWish && !isLostAgain) {
        // The person was leaving: a page that hangs lets go only when it is ended.
        cameBackAtMs.set(tab, performance.now())
        unfinishedWish()
        return
      }
      if (!didCrash && !isLostAgain) {
        if (!wasShown) return
        cameBackAtMs.set(tab, performance.now())
        tab.openPage()
        return
      }
      const error = failureOfLostPage(shownUrl(tab.state), view.isTerminated ? 'person' : 'crash')
      tab.update({ executionPhase: 'crashed', error })
    },
    onRenderProcessUnresponsive: () => recordPageEvent(tab, 'warning', '原生渲染进程无响应'),
    onRenderProcessResponsive: () => recordPageEvent(tab, 'execution', '原生渲染进程恢复响应'),
  }
}
