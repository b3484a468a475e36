import { atom } from 'jotai'
import { isWebScheme } from '../../shell/link_checks.ts'
import { store } from '../../shell/store.ts'

interface PagePluginScript {
  readonly requestDesktopUserAgent: boolean
  /** Sources of regular expressions. */
  readonly urlPatterns: readonly string[]
  readonly excludePatterns: readonly string[]
}

interface PagePlugin {
  readonly enabled: boolean
  readonly scripts: readonly PagePluginScript[]
}

/** The plugins that run in pages, as they were last installed. */
export const installedPagePluginsProvider = atom<readonly PagePlugin[]>([])

/** Whether a script that runs on this address wants the desktop site. */
export function pagePluginRequestsDesktopUserAgent(url: string): boolean {
  return store
    .get(installedPagePluginsProvider)
    .some(
      ({ enabled, scripts }) => enabled && scripts.some((script) => pagePluginScriptMatchesUrl(script, url)),
    )
}

export function pagePluginScriptMatchesUrl(script: PagePluginScript, url: string): boolean {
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
