import type { RunningScripts } from './running_scripts.ts'
import type { KnownScript, ScriptStore } from './script_store.ts'

/** What the list of scripts shows, in the words in which the window reads it. */
export function manifestOf(script: KnownScript, store: ScriptStore, running: RunningScripts) {
  const { id, enabled, read, link, draft } = script
  const { name, names, version, description, descriptions } = read?.header ?? {}
  return {
    id,
    version: version ?? '',
    enabled: enabled !== 0,
    display_name: name,
    localized_names: names ?? {},
    summary: description || undefined,
    localized_descriptions: descriptions ?? {},
    path_label: link ?? undefined,
    has_draft: draft !== null,
    ...healthOf(script, store, running),
  }
}

function healthOf(script: KnownScript, store: ScriptStore, running: RunningScripts) {
  const endless = running.endlessPatternOf(script)
  if (!script.read || endless !== undefined)
    return {
      health_status: 'error',
      diagnostic_code: 'invalid_metadata',
      diagnostic_message: endless && `@include /${endless}/`,
    }
  if (script.missingFiles.length > 0)
    return {
      health_status: 'pending_assets',
      diagnostic_code: 'missing_assets',
      diagnostic_message: script.missingFiles.join('\n'),
    }
  if (script.is_unpublished) return { health_status: 'draft', diagnostic_code: 'unpublished_draft' }
  const code = store.codeOf(script)
  if (code instanceof Error)
    return {
      health_status: 'error',
      diagnostic_code: 'invalid_assets_cache',
      diagnostic_message: code.message,
    }
  return { health_status: 'healthy' }
}
