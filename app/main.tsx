import './design/tokens.css'
import './features.ts'
import { startBrowserApp } from './shell/start_browser_app.tsx'
import { logStartupFatal } from './telemetry/app_logger.ts'

try {
  await startBrowserApp()
} catch (error) {
  logStartupFatal('app_startup_failed', error)
  // What stands there is not alive, and the reason is shown in an empty root only.
  document.getElementById('root')?.replaceChildren()
  throw error
}
