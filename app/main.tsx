import './design/tokens.css'
import { startBrowserApp } from './shell/start_browser_app.tsx'
import { logStartupFatal } from './telemetry/app_logger.ts'

try {
  await startBrowserApp()
} catch (error) {
  logStartupFatal('app_startup_failed', error)
  showFailedStart(error)
}

/** Nothing of ours is sure to work now, so this page is made by hand. */
function showFailedStart(error: unknown): void {
  const reason = document.createElement('p')
  reason.textContent = `Vexlan 无法启动 / Vexlan could not start: ${error}`
  const retry = document.createElement('button')
  retry.textContent = '重试 / Retry'
  retry.onclick = () => location.reload()
  const page = document.createElement('main')
  page.dataset.startup = 'failed'
  page.style.cssText =
    'display:grid;place-content:center;justify-items:center;gap:16px;height:100vh;padding:24px'
  page.append(reason, retry)
  document.body.replaceChildren(page)
}
