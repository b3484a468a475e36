import './design/tokens.css'
import './features.ts'
import { startBrowserApp } from './shell/start_browser_app.tsx'
import { logStartupFatal, openLogFiles } from './telemetry/app_logger.ts'

try {
  await startBrowserApp()
} catch (error) {
  logStartupFatal('app_startup_failed', error)
  // They wait for the first frame, which may never come.
  void openLogFiles()
  // What stands there is not alive, and the reason is shown in an empty root only.
  document.getElementById('root')?.replaceChildren()
  throw error
}
