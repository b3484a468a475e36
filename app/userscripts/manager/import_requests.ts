import type { BrowserTabRuntime } from '../../browser/tabs/browser_tab.ts'
import { tabPageAnswers } from '../../browser/tabs/page_services.ts'
import { leaveEmptyTab } from '../../browser/workspace/workspace.ts'
import { logError } from '../../telemetry/app_logger.ts'
import { isUserScriptLink } from './script_links.ts'
import { openUserScriptEditorFor } from './UserScriptEditorPage.tsx'

/** Links that pages lead to. Each is read in the editor, one after the other. */
const waiting: string[] = []
let isShowing = false

/** The page stays where it is, and the person reads the script. */
tabPageAnswers.add('userscripts', (tab: BrowserTabRuntime) => {
  let hasAskedUnasked = false
  return {
    onNavigationResponse(_, { isForMainFrame, response }) {
      const { url = '', mimeType, statusCode = 200 } = response ?? {}
      const isScript = isForMainFrame && isUserScriptLink(url) && !isPage(mimeType) && statusCode === 200
      return isScript ? 'DOWNLOAD' : undefined
    },
    onDownloadStartRequest(page, { url, suggestedFilename, mimeType }, file) {
      if (!isUserScriptLink(url, suggestedFilename) || isPage(mimeType)) return undefined
      // A page that nobody has clicked must not keep them busy.
      if (file.isUnasked && (hasAskedUnasked || !tab.isPageShown)) return { action: 'CANCEL', handled: true }
      if (file.isUnasked) hasAskedUnasked = true
      leaveEmptyTab(tab, page)
      requestImport(url)
      return { action: 'CANCEL', handled: true }
    },
  }
})

/** Some sites show a script on a page that is called like it. */
function isPage(mimeType = ''): boolean {
  return /^\s*(text\/html|application\/xhtml\+xml)/i.test(mimeType)
}

function requestImport(url: string): void {
  if (waiting.includes(url)) return
  waiting.push(url)
  void showNext()
}

async function showNext(): Promise<void> {
  const [url] = waiting
  if (isShowing || url === undefined) return
  isShowing = true
  try {
    await openUserScriptEditorFor(url)
  } catch (error) {
    logError('userscript_import_failed', error, 'UserScriptWorkspaceHost')
  }
  isShowing = false
  waiting.shift()
  void showNext()
}
