import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

interface EnginePreferences {
  readonly profile?: { readonly cookie_controls_mode?: number }
}

const blockNothing = 0

/**
 * Some builds of Chromium block third-party cookies by themselves, and then nobody can let them through any more. Our
 * own setting decides instead, for each page view. To be called before Chromium starts.
 */
export function allowThirdPartyCookies(engineFolder: string): void {
  const file = join(engineFolder, 'Default', 'Preferences')
  const preferences = read(file)
  if (!preferences || preferences.profile?.cookie_controls_mode === blockNothing) return
  const profile = { ...preferences.profile, cookie_controls_mode: blockNothing }
  writeFileSync(file, JSON.stringify({ ...preferences, profile }), { mode: 0o600 })
}

/** Nothing when they can't be read: Chromium then has its own way of mending them. */
function read(file: string): EnginePreferences | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as EnginePreferences
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? {} : undefined
  }
}
