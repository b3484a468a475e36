import { appLocaleProvider, pair } from '../../l10n/l10n.ts'
import { withoutTurns } from '../../l10n/writing_direction.ts'
import { StateError } from '../../platform/state_error.ts'
import { store } from '../../platform/store.ts'
import { JsonFields, jsonText } from './json_fields.ts'

export type BrowserUserScriptRunAt = 'documentStart' | 'documentEnd'

/** How the core and the pages write the two times. */
export const runAtTexts = { documentStart: 'document_start', documentEnd: 'document_end' } as const

export function parseRunAt(text: string): BrowserUserScriptRunAt {
  if (text === runAtTexts.documentStart) return 'documentStart'
  if (text === runAtTexts.documentEnd) return 'documentEnd'
  throw new StateError(
    pair('无法在指定时间运行网页插件：', 'Could not run the webpage plugin at the specified time: ') + text,
  )
}

export interface PagePluginScript {
  readonly key: string
  readonly runAt: BrowserUserScriptRunAt
  readonly source: string
  /** Sources of regular expressions over the page's address. */
  readonly urlPatterns: readonly string[]
  readonly excludePatterns: readonly string[]
  readonly requestDesktopUserAgent: boolean
}

export interface PagePlugin {
  readonly id: string
  readonly version: string
  readonly scripts: readonly PagePluginScript[]
  /** Too large for every page: evaluated in a document with the first command that the plugin gets there. */
  readonly commands: string | undefined
  readonly settingsSchemaJson: string | undefined
  readonly enabled: boolean
  readonly config: Readonly<Record<string, unknown>>
}

export function readPagePlugin(value: unknown): PagePlugin {
  const fields = new JsonFields(value)
  return {
    id: fields.text('id'),
    version: fields.text('version'),
    scripts: fields.list('scripts', readPagePluginScript),
    commands: fields.optionalText('commands'),
    settingsSchemaJson: fields.optionalText('settings_schema_json'),
    enabled: fields.flag('enabled'),
    config: fields.table('config', (item) => item),
  }
}

function readPagePluginScript(value: unknown): PagePluginScript {
  const fields = new JsonFields(value)
  return {
    key: fields.text('key'),
    runAt: parseRunAt(fields.text('run_at')),
    source: fields.text('source'),
    urlPatterns: fields.optionalList('url_patterns', jsonText) ?? [],
    excludePatterns: fields.optionalList('exclude_patterns', jsonText) ?? [],
    requestDesktopUserAgent: fields.flag('request_desktop_user_agent'),
  }
}

export interface UserScriptLocalizedText {
  readonly base: string | undefined
  /** By lower-case locale key, such as `en`, `en-us` or `zh-cn`. */
  readonly translations: Readonly<Record<string, string>>
}

const healthTexts = {
  '': 'healthy',
  healthy: 'healthy',
  draft: 'draft',
  pending_remote: 'pendingRemote',
  pending_assets: 'pendingAssets',
} as const
export type BrowserUserScriptHealthStatus = (typeof healthTexts)[keyof typeof healthTexts] | 'error'

const diagnosticTexts = {
  missing_remote_source: 'missingRemoteSource',
  missing_assets: 'missingAssets',
  invalid_metadata: 'invalidMetadata',
  invalid_assets_cache: 'invalidAssetsCache',
  unpublished_draft: 'unpublishedDraft',
} as const
export type BrowserUserScriptDiagnosticCode = (typeof diagnosticTexts)[keyof typeof diagnosticTexts]

export interface UserScriptManifest {
  readonly id: string
  readonly version: string
  readonly enabled: boolean
  readonly name: UserScriptLocalizedText
  readonly summary: UserScriptLocalizedText
  readonly pathLabel: string | undefined
  readonly hidden: boolean | undefined
  readonly healthStatus: BrowserUserScriptHealthStatus
  readonly diagnosticCode: BrowserUserScriptDiagnosticCode | undefined
  readonly diagnosticMessage: string | undefined
  readonly hasDraft: boolean
}

export function readUserScriptManifest(value: unknown): UserScriptManifest {
  const fields = new JsonFields(value)
  for (const key of ['settings_schema_json', 'category', 'scope_note']) fields.optionalText(key)
  fields.optionalFlag('default_enabled')
  return {
    id: fields.text('id'),
    version: withoutTurns(fields.text('version')),
    enabled: fields.flag('enabled'),
    name: {
      base: fields.optionalText('display_name'),
      translations: fields.table('localized_names', jsonText),
    },
    summary: {
      base: fields.optionalText('summary'),
      translations: fields.table('localized_descriptions', jsonText),
    },
    pathLabel: fields.optionalText('path_label'),
    hidden: fields.optionalFlag('hide_plugin'),
    // What this version doesn't know is never offered for enabling.
    healthStatus: memberOf(healthTexts, fields.optionalText('health_status') ?? '') ?? 'error',
    diagnosticCode: memberOf(diagnosticTexts, fields.optionalText('diagnostic_code') ?? ''),
    diagnosticMessage: fields.optionalText('diagnostic_message'),
    hasDraft: fields.flag('has_draft'),
  }
}

function memberOf<M>(members: Readonly<Record<string, M>>, text: string): M | undefined {
  return Object.hasOwn(members, text) ? members[text] : undefined
}

export function localizedText({ base, translations }: UserScriptLocalizedText): string | undefined {
  const [region, language] = store.get(appLocaleProvider) === 'en' ? ['en-us', 'en'] : ['zh-cn', 'zh']
  const text = memberOf(translations, region) ?? memberOf(translations, language) ?? base
  return text && withoutTurns(text)
}

export function displayName({ name, id }: UserScriptManifest): string {
  return localizedText(name) ?? id
}

export function displaySummary({ summary }: UserScriptManifest): string | undefined {
  return localizedText(summary)
}

export interface UserScriptUpdateReport {
  readonly checked: number
  readonly updated: number
  /** New versions that the person has to read first. */
  readonly waiting: number
  readonly failures: readonly { readonly id: string }[]
}

export function readUserScriptUpdateReport(value: unknown): UserScriptUpdateReport {
  const fields = new JsonFields(value)
  fields.integer('skipped')
  return {
    checked: fields.integer('checked'),
    updated: fields.integer('updated'),
    waiting: fields.optionalNumber('waiting') ?? 0,
    failures: fields.list('failures', (item) => {
      const failure = new JsonFields(item)
      failure.text('message')
      return { id: failure.text('id') }
    }),
  }
}
