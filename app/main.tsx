import './design/tokens.css'
import './features.ts'
import { startBrowserApp } from './shell/start_browser_app.tsx'
import { logStartupFatal, openLogFiles } from './telemetry/app_logger.ts'

// Nobody waits for it here: parts that load later belong to this one, and would wait in turn.
startBrowserApp().catch((error: unknown) => {
  logStartupFatal('app_startup_failed', error)
  // They wait for the first frame, which may never come.
  void openLogFiles()
  // What stands there is not alive, and the reason is shown in an empty root only.
  document.getElementById('root')?.replaceChildren()
  reportError(error)
})
