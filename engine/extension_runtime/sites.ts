import type { RunningExtension } from '../../protocol/extension_runs.ts'
import { coversPattern, wholeSite } from '../../protocol/match_patterns.ts'
import { patternsIn } from './content_scripts.ts'

/** The sites that the extension may ask for something. Those of its page scripts alone give it no such right. */
export function sitesOf({ manifest, origins }: Pick<RunningExtension, 'manifest' | 'origins'>) {
  const declared = ['host_permissions', 'optional_host_permissions', 'optional_permissions'].flatMap((key) =>
    Array.isArray(manifest[key]) ? (manifest[key] as string[]).map(wholeSite) : [],
  )
  return origins.filter((pattern) => declared.some((each) => coversPattern(each, pattern)))
}

export function mayAsk(extension: Pick<RunningExtension, 'manifest' | 'origins'>, address: string): boolean {
  const url = URL.parse(address)
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return false
  return patternsIn(sitesOf(extension)).some((test) => test(url))
}
