import { isWebScheme } from '../../platform/link_checks.ts'
import { store } from '../../platform/store.ts'
import { browserUserScriptInjectionSnapshotProvider } from '../../userscripts/runtime/injection_snapshot.ts'
import type { PagePluginScript } from '../../userscripts/runtime/user_script_records.ts'

/** Whether a script that runs on this address wants the desktop site. */
export function pagePluginRequestsDesktopUserAgent(url: string): boolean {
  const plugins = store.get(browserUserScriptInjectionSnapshotProvider)?.bundle.plugins ?? []
  return plugins.some(
    ({ enabled, scripts }) => enabled && scripts.some((script) => pagePluginScriptMatchesUrl(script, url)),
  )
}

function pagePluginScriptMatchesUrl(script: PagePluginScript, url: string): boolean {
  const parsed = script.requestDesktopUserAgent ? URL.parse(url.trim()) : null
  if (!parsed || !isWebScheme(parsed.protocol.slice(0, -1))) return false
  const matches = (pattern: string) => matchesPattern(pattern, parsed.href)
  return script.urlPatterns.some(matches) && !script.excludePatterns.some(matches)
}

/** Scripts are written by strangers: a pattern that is none matches nothing. */
function matchesPattern(pattern: string, text: string): boolean {
  try {
    return new RegExp(pattern).test(text)
  } catch {
    return false
  }
}
