import { mkdirSync, rmSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { StartError } from './start_error.ts'

/** The one folder that holds everything we store. */
export interface Profile {
  readonly folder: string
  /** Database, small files, logs. */
  readonly support: string
  readonly documents: string
  readonly temporary: string
  /** The engine's own: cookies, caches, sites' storage. */
  readonly engine: string
}

/**
 * Databases into which the engine writes the addresses of private pages too: where icons come from, and who has asked
 * for cameras. A folder of the same name stops it.
 */
const namesOfPrivatePages = ['Favicons', 'MediaDeviceSalts']

function standInTheWay(path: string): void {
  if (statSync(path, { throwIfNoEntry: false })?.isFile()) rmSync(path)
  mkdirSync(path, { recursive: true })
}

export function openProfile(folder = defaultFolder()): Profile {
  const profile = {
    folder: resolve(folder),
    support: resolve(folder, 'support'),
    documents: resolve(folder, 'documents'),
    temporary: resolve(folder, 'temporary'),
    engine: resolve(folder, 'engine'),
  }
  try {
    for (const path of Object.values(profile)) mkdirSync(path, { recursive: true, mode: 0o700 })
    for (const name of namesOfPrivatePages) standInTheWay(join(profile.engine, 'Default', name))
  } catch (error) {
    throw new StartError(`The profile can't be stored: ${(error as Error).message}`)
  }
  return profile
}

function defaultFolder(): string {
  const { platform, env } = process
  if (platform === 'win32') return join(env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'), 'Vexlan')
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Vexlan')
  return join(env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'vexlan')
}
