import { undeclaredHost } from '../../../../protocol/user_script_world.ts'
import { pair, type Texts } from '../../../l10n/l10n.ts'
import {
  displayName,
  runAtTexts,
  type UserScriptManifest,
} from '../../../userscripts/runtime/user_script_records.ts'
import type { FailedRun } from '../api/script_pages.ts'

type DiagnosticSeverity = 'error' | 'warning'

interface UserScriptDiagnosticEntry {
  readonly stage: string
  readonly code: string
  readonly summary: string
  readonly detail: string | undefined
  readonly severity: DiagnosticSeverity
}

export interface UserScriptDiagnostics {
  readonly severity: DiagnosticSeverity
  readonly summary: string
  /** What the core says of the script, then what went wrong in the page in front. */
  readonly entries: readonly UserScriptDiagnosticEntry[]
  readonly hasRuntimeFailures: boolean
}

type ScriptTexts = Texts['browser']['userScripts']

export function buildUserScriptDiagnostics(
  manifest: UserScriptManifest,
  failedRuns: readonly FailedRun[],
  texts: ScriptTexts,
): UserScriptDiagnostics | undefined {
  const ofCore = coreEntry(manifest, texts)
  const ofRuns = failedRuns.map(
    ({ runAt, error }): UserScriptDiagnosticEntry => ({
      stage: texts.diagnosticStageRuntime({ injectionTime: runAtTexts[runAt] }),
      code: 'runtime_error',
      summary: describeRefusedSite(error, texts) ?? texts.diagnosticRuntimeErrorSummary,
      detail: error.trim() || undefined,
      severity: 'error',
    }),
  )
  const entries = [...(ofCore ? [ofCore] : []), ...ofRuns]
  if (entries.length === 0) return undefined
  const runtimeSummary = ofRuns[0]?.summary ?? texts.diagnosticRuntimeErrorSummary
  const hasRuntimeFailures = ofRuns.length > 0
  return {
    severity: entries.some(({ severity }) => severity === 'error') ? 'error' : 'warning',
    summary:
      hasRuntimeFailures && ofCore
        ? texts.diagnosticRuntimeAndCatalogSummary({ runtimeSummary, catalogSummary: ofCore.summary })
        : (ofCore?.summary ?? runtimeSummary),
    entries,
    hasRuntimeFailures,
  }
}

/** Older scripts name none of the sites that they need. */
function describeRefusedSite(error: string, { editAndFix }: ScriptTexts): string | undefined {
  const [, rest] = error.split(undeclaredHost)
  const host = rest?.split(';')[0]
  return (
    host &&
    pair(
      `脚本没有声明需要访问 ${host}，因此无法连接。如果你信任它，请点“${editAndFix}”，在开头的说明中加入一行：// @connect ${host}`,
      `It can’t reach ${host}, because its header doesn’t name that site. If you trust it, press “${editAndFix}” and add this line to the header: // @connect ${host}`,
    )
  )
}

const codeTexts = {
  missingRemoteSource: 'missing_remote_source',
  missingAssets: 'missing_assets',
  invalidMetadata: 'invalid_metadata',
  invalidAssetsCache: 'invalid_assets_cache',
  unpublishedDraft: 'unpublished_draft',
} as const

function coreEntry(manifest: UserScriptManifest, texts: ScriptTexts): UserScriptDiagnosticEntry | undefined {
  const { healthStatus, diagnosticCode, diagnosticMessage, hasDraft, pathLabel } = manifest
  const message = diagnosticMessage?.trim() || undefined
  const entry = (
    stage: string,
    code: string,
    summary: string,
    {
      severity = 'warning',
      detail = message,
    }: { severity?: DiagnosticSeverity; detail?: string | undefined } = {},
  ) => ({ stage, code: diagnosticCode ? codeTexts[diagnosticCode] : code, summary, detail, severity })
  switch (healthStatus) {
    case 'error': {
      const isOfFiles = diagnosticCode === 'invalidAssetsCache'
      const stage = isOfFiles ? texts.diagnosticStageAssets : texts.diagnosticStageCatalog
      const summary =
        diagnosticCode === 'invalidMetadata'
          ? texts.diagnosticInvalidMetadataSummary
          : isOfFiles
            ? texts.diagnosticInvalidAssetsCacheSummary
            : texts.diagnosticErrorSummary
      return entry(stage, 'error', summary, { severity: 'error' })
    }
    case 'pendingAssets':
      return entry(texts.diagnosticStageAssets, 'missing_assets', texts.diagnosticPendingAssetsSummary)
    case 'pendingRemote': {
      const detail = message ?? (pathLabel?.trim() || undefined)
      const summary = texts.diagnosticPendingRemoteSummary
      return entry(texts.diagnosticStageRemote, 'missing_remote_source', summary, { detail })
    }
    case 'draft':
      return entry(texts.diagnosticStageDraft, 'unpublished_draft', texts.diagnosticDraftSummary)
    case 'healthy':
      if (hasDraft && pathLabel !== undefined)
        return {
          stage: texts.diagnosticStageRemote,
          code: 'version_waiting',
          summary: pair('有新版本等待你查看。', 'A new version waits for you to read it.'),
          detail: pair(
            '它需要更多权限，或会替换你的修改。',
            'It wants more rights, or would replace your changes.',
          ),
          severity: 'warning',
        }
      return hasDraft
        ? entry(texts.diagnosticStageDraft, 'unpublished_draft', texts.diagnosticHasDraftSummary)
        : undefined
  }
}

const healthTexts = {
  healthy: 'healthy',
  draft: 'draft',
  pendingRemote: 'pending_remote',
  pendingAssets: 'pending_assets',
  error: 'error',
} as const

/** To pass on when asking for help. */
export function diagnosticsReportText(
  { entries }: UserScriptDiagnostics,
  manifest: UserScriptManifest,
  system: string,
  texts: ScriptTexts,
): string {
  const printed = entries.map(({ stage, code, summary, detail = '—' }) =>
    texts.diagnosticEntryTemplate({ stage, code, summary, detail }),
  )
  return texts.diagnosticCopyTemplate({
    name: displayName(manifest),
    version: manifest.version || '—',
    id: manifest.id,
    healthStatus: healthTexts[manifest.healthStatus],
    system,
    entries: printed.join('\n\n'),
  })
}
