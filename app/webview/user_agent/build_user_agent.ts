import type { PreferenceValue } from '../../settings/preferences/preference_store.ts'

export type UserAgentMode = PreferenceValue<'userAgent'>

/** For sites that turn newer phones away; its version stays. */
const compatible =
  'Mozilla/5.0 (Linux; Android 10; K) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/144.0.0.0 Mobile Safari/537.36'

/** How a page view names itself, made from what this desktop Chromium says of itself. */
export function buildUserAgent(baseline: string, mode: UserAgentMode): string {
  if (mode === 'compatible') return compatible
  // Without a display the engine says so, and sites would refuse it.
  const desktop = baseline.replace('HeadlessChrome', 'Chrome')
  if (mode === 'desktop') return desktop
  return desktop
    .replace(/^Mozilla\/5\.0 \([^)]+\)/, 'Mozilla/5.0 (Linux; Android)')
    .replace(/\bSafari\/537\.36\b.*$/, 'Mobile Safari/537.36')
}
