import type { LogLevel } from '../../../../protocol/log/log_record.ts'
import { siteForLog } from '../../../../protocol/log/log_sites.ts'
import { AppLogger, flushLog } from '../../../telemetry/app_logger.ts'
import type { WebViewNews } from '../../../webview/web_view_events.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { readDeviceEnvironment } from './device_environment.ts'

const runId = String(Date.now() * 1000)
let loadCount = 0
let pageCount = 0
/** Of one load: some pages never stop talking to themselves. */
const consoleLimit = 100

/** Lets the loads of one page be followed through the log. Private pages are never mentioned there. */
export function pageDiagnostics(tab: BrowserTabRuntime): Partial<WebViewNews> {
  if (tab.isPrivate) return {}
  const instanceId = `tab-webview-${tab.id}-${++pageCount}`
  let environment: Readonly<Record<string, unknown>> = {}
  let sessionId: string | undefined
  let shownSite: string | undefined
  let loadBeganAt = performance.now()
  let consoleCount = 0
  let isEnded = false

  const log = (event: string, level: LogLevel = 'info', details: Readonly<Record<string, unknown>> = {}) => {
    if (isEnded) return
    const context = {
      schemaVersion: 1,
      runId,
      instanceId,
      tabId: tab.id,
      sessionId,
      url: shownSite,
      elapsedMs: Math.floor(performance.now() - loadBeganAt),
      ...environment,
      ...details,
    }
    AppLogger.log(level, `webview.${event}`, { scope: 'WebViewDiagnostics', source: 'web', context })
  }
  const logAt = (url: string | undefined, event: string, details?: Readonly<Record<string, unknown>>) => {
    if (url !== undefined) shownSite = siteForLog(url)
    log(event, 'info', details)
  }

  return {
    async onWebViewCreated() {
      tab.pageLifetime.addEventListener('abort', () => {
        log('detached')
        isEnded = true
      })
      environment = await readDeviceEnvironment()
      log('environment')
    },
    onLoadStart(_, url) {
      sessionId = `${runId}-${++loadCount}`
      shownSite = url && siteForLog(url)
      loadBeganAt = performance.now()
      consoleCount = 0
      log('load_start')
    },
    onPageCommitVisible: (_, url) => logAt(url, 'page_commit_visible'),
    onLoadStop: (_, url) => logAt(url, 'load_stop'),
    onUpdateVisitedHistory: (_, url, isReload) => logAt(url, 'history_updated', { isReload }),
    onProgressChanged: (_, progress) => log('progress', 'info', { progress }),
    onNavigationRequest: (_, { request }) =>
      log('navigation_request', 'info', { requestUrl: siteForLog(request.url) }),
    onReceivedError: (_, { url, isForMainFrame = false }, { type }) =>
      log('received_error', isForMainFrame ? 'error' : 'warning', {
        requestUrl: siteForLog(url),
        isMainFrame: isForMainFrame,
        errorType: type,
      }),
    onReceivedHttpError: (_, { url, isForMainFrame = false }, { statusCode }) =>
      log('received_http_error', isForMainFrame ? 'error' : 'warning', {
        requestUrl: siteForLog(url),
        isMainFrame: isForMainFrame,
        statusCode,
      }),
    onConsoleMessage(view, { message, messageLevel }) {
      if (++consoleCount > consoleLimit) return
      log('console', consoleLevels[messageLevel] ?? 'debug', {
        consoleLevel: messageLevel,
        messageLength: message.length,
        viewId: view.id,
      })
    },
    onRenderProcessGone(_, { didCrash }) {
      log('render_process_gone', 'error', { didCrash })
      void flushLog()
    },
    onRenderProcessUnresponsive: () => log('render_process_unresponsive', 'warning'),
    onRenderProcessResponsive: () => log('render_process_responsive'),
  }
}

const consoleLevels: Readonly<Record<string, LogLevel>> = { ERROR: 'error', WARNING: 'warning' }
