import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { within } from '../../platform/time_limit.ts'
import { logWarning } from '../../telemetry/app_logger.ts'
import {
  parseDiagnosticEvent,
  parseScriptExecution,
  type UserScriptControllerState,
  type UserScriptDiagnosticEvent,
  type UserScriptExecutionRecord,
  type UserScriptRuntimeIssue,
  userScriptControllerState,
} from './controller_state.ts'
import { installedSnapshot } from './injection_snapshot.ts'
import { JsonFields, jsonText } from './json_fields.ts'
import { executionKeyOf } from './page_plugin_scripts.ts'
import type { ScriptedPage } from './scripted_page.ts'

interface UserScriptProbeResult {
  readonly installed: boolean
  readonly documentTitle: string | undefined
  readonly registeredPlugins: readonly string[]
  readonly scriptExecutions: readonly UserScriptExecutionRecord[]
  readonly diagnosticEvents: readonly UserScriptDiagnosticEvent[]
}

const limitMs = 5000

/**
 * Asks the page which of our scripts have run in its document, and answers the document's title. None when the page
 * gave no answer, or has closed or moved on meanwhile.
 */
export async function probePage(page: ScriptedPage): Promise<string | undefined> {
  const state = userScriptControllerState(page)
  const { documentCount } = state
  if (state.detached) return undefined
  let result: UserScriptProbeResult | undefined
  let issue: UserScriptRuntimeIssue | undefined
  try {
    const { probeScript } = installedSnapshot().bundle.host
    const source = `${probeScript}\n__vexlanWebViewPluginHostProbeResult`
    const answer = await within(limitMs, page.evaluateJavascript(source))
    result = readProbeResult(answer)
  } catch (cause) {
    const message = currentTranslations().browser.webViewBridge.verifyBridgeStateFailed
    issue = { code: 'injectProbeFailed', message, cause }
    logWarning('probe_installation_failed', { scope: 'BrowserUserScriptRuntime', error: cause })
  }
  if (state.detached || state.documentCount !== documentCount) return undefined
  if (!result) {
    const message = currentTranslations().browser.webViewBridge.emptyProbeResult
    state.recordIssue(issue ?? { code: 'injectProbeFailed', message })
    return undefined
  }
  state.recordProbe(result.registeredPlugins, result.scriptExecutions, result.diagnosticEvents)
  const missing = missingExecutions(state)
  if (result.installed && missing.length === 0) state.markInjectionConfirmed()
  else recordNotConfirmed(page, result, missing)
  return result.documentTitle
}

function readProbeResult(answer: unknown): UserScriptProbeResult | undefined {
  if (answer === null || answer === undefined) return undefined
  const fields = new JsonFields(answer)
  return {
    installed: fields.flag('installed'),
    documentTitle: fields.optionalText('documentTitle'),
    registeredPlugins: fields.optionalList('registeredPlugins', jsonText) ?? [],
    scriptExecutions: fields.optionalList('scriptExecutions', parseScriptExecution) ?? [],
    diagnosticEvents:
      fields.optionalList('diagnosticEventLog', parseDiagnosticEvent)?.filter((event) => !!event) ?? [],
  }
}

/** Only a document in which every script has run well counts as ready. */
function missingExecutions(state: UserScriptControllerState): string[] {
  return installedSnapshot()
    .bundle.plugins.flatMap((plugin) => plugin.scripts.map((script) => executionKeyOf(plugin, script)))
    .filter((key) => !state.scriptExecutions.get(key)?.ok)
}

function recordNotConfirmed(
  page: ScriptedPage,
  result: UserScriptProbeResult,
  missing: readonly string[],
): void {
  const keys = result.scriptExecutions.map(({ executionKey }) => executionKey)
  const description = `installed=${result.installed}, registeredPlugins=${result.registeredPlugins}, scriptExecutions=${keys}`
  const message = notReadyMessage(description)
  userScriptControllerState(page).recordIssue({ code: 'injectNotConfirmed', message })
  const warn = (message: string, error?: unknown) =>
    logWarning(message, { scope: 'BrowserUserScriptRuntime', error })
  warn(`page_probe_not_confirmed viewId=${page.id} ${description}`)
  for (const key of missing) warn(`page_probe_missing viewId=${page.id} executionKey=${key}`)
  for (const { ok, executionKey, error } of result.scriptExecutions) {
    if (!ok) warn(`page_probe_script_failed viewId=${page.id} executionKey=${executionKey}`, error)
  }
}

export function notReadyMessage(description: string): string {
  return pair(
    `网页功能尚未就绪，请等待加载完成后重试；仍不可用时请刷新页面（${description}）。`,
    `Webpage features are not ready. Wait for loading to finish, then try again or refresh (${description}).`,
  )
}
