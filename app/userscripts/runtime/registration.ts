import { currentTranslations } from '../../l10n/l10n.ts'
import { within } from '../../platform/time_limit.ts'
import { logWarning } from '../../telemetry/app_logger.ts'
import { userScriptControllerState } from './controller_state.ts'
import { installedSnapshot } from './injection_snapshot.ts'
import { pagePluginGroup } from './page_plugin_scripts.ts'
import type { ScriptedPage } from './scripted_page.ts'

const limitMs = 2000

/** The pages that are open and have their handlers. */
export const configuredPages = new Set<ScriptedPage>()

/** Gives the page view the scripts that are installed now. Answers whether it had others. */
export function registerPagePluginScripts(page: ScriptedPage): Promise<boolean> {
  const state = userScriptControllerState(page)
  return state.registrations.add(async () => {
    const { scripts, fingerprint } = installedSnapshot()
    if (state.detached || fingerprint === state.registeredFingerprint) return false
    await page.removeUserScriptsByGroupName(pagePluginGroup)
    for (const script of scripts) await page.addUserScript(script)
    state.registeredFingerprint = fingerprint
    return true
  })
}

/** After the installed scripts have changed. Never fails: a page that can't follow says so. */
export async function reregisterAllPages({ reload }: { reload: boolean }): Promise<void> {
  await Promise.all([...configuredPages].map((page) => reregisterAfterPluginChange(page, reload)))
}

async function reregisterAfterPluginChange(page: ScriptedPage, reload: boolean): Promise<void> {
  try {
    const isReplaced = await within(limitMs, registerPagePluginScripts(page))
    if (isReplaced && reload) await within(limitMs, page.reload())
  } catch (cause) {
    const message = currentTranslations().browser.webViewBridge.reloadAfterPluginConfigFailed
    userScriptControllerState(page).recordIssue({ code: 'injectScriptFailed', message, cause })
    logWarning('reload_after_plugin_config_failed', { scope: 'BrowserUserScriptRuntime', error: cause })
  }
}
