import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { TimeLimitError, within } from '../../platform/time_limit.ts'
import { logWarning } from '../../telemetry/app_logger.ts'
import { type UserScriptControllerState, userScriptControllerState } from './controller_state.ts'
import { pluginHostName } from './page_plugin_scripts.ts'
import { notReadyMessage, probePage } from './probe_page.ts'
import type { ScriptedPage } from './scripted_page.ts'

export type PagePluginCommandResult =
  | { readonly ok: true; readonly value: unknown }
  | { readonly ok: false; readonly code: string; readonly message: string }

export interface PagePluginCommand {
  readonly plugin: string
  readonly command: string
  readonly arguments?: Readonly<Record<string, unknown>>
}

const pluginLimitMs = 10_000

/** Runs one command of a page plugin in the document that the page shows. What goes wrong is in the answer. */
export async function runPagePluginCommand(
  page: ScriptedPage,
  { plugin, command, arguments: argument }: PagePluginCommand,
): Promise<PagePluginCommandResult> {
  const state = userScriptControllerState(page)
  await waitForPlugin(state, plugin)
  if (!state.isPluginReady(plugin) && !state.detached) await probePage(page)
  if (state.detached) {
    return failure('controller_detached', 'WebView controller detached before plugin injection')
  }
  if (!state.isPluginReady(plugin)) {
    return failure('plugin_injection_not_confirmed', notReadyMessage(state.describe()))
  }
  const result = await invoke(page, { plugin, command, argument: argument ?? null })
  if (state.detached) return failure('session_closed', 'WebView session is closed.')
  if (!result.ok) {
    logWarning(
      `command_failed viewId=${page.id} pluginId=${plugin} commandName=${command} code=${result.code} ` +
        `configured=${state.configured} injectionConfirmed=${state.injectionConfirmed}`,
      { scope: 'BrowserUserScriptRuntime' },
    )
  }
  return result
}

/** Without the host, a page could put an element under its name, but never a function. */
const invocation = `
  const host = globalThis.${pluginHostName}
  return typeof host?.invokePluginCommand === 'function'
    ? host.invokePluginCommand(plugin, command, argument)
    : { ok: false, code: 'host_command_api_unavailable' }`

async function invoke(
  page: ScriptedPage,
  command: Readonly<Record<string, unknown>>,
): Promise<PagePluginCommandResult> {
  try {
    const { value, error } = await page.callAsyncJavaScript(invocation, command)
    return error === undefined ? decodeCommandResult(value) : failure('command_eval_failed', error)
  } catch (error) {
    return failure('command_eval_failed', String(error))
  }
}

export function decodeCommandResult(result: unknown): PagePluginCommandResult {
  if (result === undefined || result === null) {
    const message = currentTranslations().browser.webViewBridge.emptyCommandResult
    return failure('empty_command_result', message)
  }
  if (typeof result !== 'object' || Array.isArray(result)) {
    const message = pair('无法读取网页操作结果：', 'Could not read the webpage action result: ')
    return failure('invalid_command_result', message + JSON.stringify(result))
  }
  const { ok, value, code, message } = result as Record<string, unknown>
  if (ok === true) return { ok, value }
  if (code === 'host_command_api_unavailable') {
    return failure(code, currentTranslations().browser.webViewBridge.hostCommandApiUnavailable)
  }
  return failure(
    typeof code === 'string' ? code : 'unknown_command_error',
    typeof message === 'string'
      ? message
      : currentTranslations().browser.webViewBridge.unknownPluginCommandError,
  )
}

async function waitForPlugin(state: UserScriptControllerState, plugin: string): Promise<void> {
  const deadlineMs = Date.now() + pluginLimitMs
  try {
    while (!state.isPluginReady(plugin) && !state.detached)
      await within(deadlineMs - Date.now(), state.changed)
  } catch (error) {
    if (!(error instanceof TimeLimitError)) throw error
  }
}

function failure(code: string, message: string): PagePluginCommandResult {
  return { ok: false, code, message }
}
