import { readFileSync } from 'node:fs'

/** Which version of the browser this is. */
export interface AppRelease {
  readonly appVersion: string
  readonly buildNumber: string
}

export function readRelease(): AppRelease {
  const { version } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8')) as {
    version: string
  }
  return { appVersion: version, buildNumber: '' }
}
