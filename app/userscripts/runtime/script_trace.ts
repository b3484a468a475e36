import { logInfo } from '../../telemetry/app_logger.ts'
import type { UserScriptInjectionBundle } from './execution_bundle.ts'
import { assemblePagePluginScript, partsOf, type ScriptPart } from './page_plugin_scripts.ts'
import { type BrowserUserScriptRunAt, runAtTexts } from './user_script_records.ts'

/** Writes down the size and digest of every script, to be compared with what a page ran. */
export async function traceScripts(bundle: UserScriptInjectionBundle): Promise<void> {
  for (const runAt of ['documentStart', 'documentEnd'] as const) {
    const startedAtMs = performance.now()
    const parts = partsOf(bundle, runAt)
    const assembled = assemblePagePluginScript(bundle, runAt)
    const elapsedMs = Math.round(performance.now() - startedAtMs)
    for (const part of [...parts, { component: 'assembled', text: assembled, wrapperLength: 0 }]) {
      await traceScriptSize(runAt, part)
    }
    trace(`stage=app_assembly_complete mode=release runAt=${runAtTexts[runAt]} elapsedMs=${elapsedMs}`)
  }
}

async function traceScriptSize(runAt: BrowserUserScriptRunAt, part: ScriptPart): Promise<void> {
  const bytes = new TextEncoder().encode(part.text)
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)).toHex()
  // A digest would tell apart what people have entered into the configuration.
  const shownDigest = part.component === 'config' ? '<config>' : digest
  trace(
    `stage=app_script_size runAt=${runAtTexts[runAt]} component=${part.component} chars=${part.text.length} ` +
      `utf8Bytes=${bytes.length} wrapperChars=${part.wrapperLength} sha256=${shownDigest}`,
  )
}

function trace(line: string): void {
  logInfo(`[VexlanUserScriptTrace] ${line}`, 'BrowserUserScriptRuntime')
}
