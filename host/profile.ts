import { accessSync, constants, mkdirSync, rmSync, statfsSync, statSync } from 'node:fs'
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
 * Databases into which the engine writes the addresses of private pages too: where icons and downloads come from, and
 * who has asked for cameras. A folder of the same name stops it.
 */
const namesOfPrivatePages = ['Favicons', 'History', 'MediaDeviceSalts']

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
    throw explainStorageError(error, profile)
  }
  return profile
}

/** What the engine writes before the first window of a new profile. Without it, it waits for ever. */
const neededBytes = 5_000_000
/** With fewer it waits as well. */
const neededFiles = 50

/** Finds out now what Chromium would only hang or end on. */
export function checkStorage(profile: Profile): void {
  for (const path of Object.values(profile))
    accessSync(path, constants.R_OK | constants.W_OK | constants.X_OK)
  const full = findFullDisk(profile)
  if (full) throw full
}

/** The engine itself doesn't say that it has ended for this. */
export function findFullDisk(profile: Profile): StartError | undefined {
  const { files, ffree } = statfsSync(profile.engine)
  // Some disks don't count their files.
  const hasRoom = freeBytes(profile) >= neededBytes && (files === 0 || ffree >= neededFiles)
  return hasRoom ? undefined : new StartError(fullDisk(profile))
}

export function freeBytes(profile: Profile): number {
  const { blocks, bfree, bavail, bsize } = statfsSync(profile.engine)
  // Some disks don't know.
  return blocks === 0 ? Number.POSITIVE_INFINITY : (process.getuid?.() === 0 ? bfree : bavail) * bsize
}

/** Says why a profile can't be stored. Errors of other kinds stay as they are. */
export function explainStorageError(error: unknown, profile: Profile): unknown {
  const { code = '', path, address, message } = error as NodeJS.ErrnoException & { address?: string }
  const isFull = code === 'ENOSPC' || code === 'EDQUOT'
  const place = path ?? address
  // A write that fails doesn't say where, and before the browser is open nothing is written elsewhere.
  if (!(place?.startsWith(profile.folder) ?? isFull)) return error
  if (isFull) return new StartError(fullDisk(profile))
  const reasons: Record<string, string> = {
    EROFS: 'it is read-only',
    EACCES: 'you may not write there',
    EEXIST: `${path} is a file, not a folder`,
    ENOTDIR: 'its path leads through a file',
  }
  return new StartError(`The profile ${profile.folder} can't be used: ${reasons[code] ?? message}.`)
}

function fullDisk({ folder }: Profile): string {
  return `The disk is full: there is no room for the profile ${folder}.`
}

export function defaultFolder(): string {
  const { platform, env } = process
  if (platform === 'win32') return join(env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'), 'Vexlan')
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Vexlan')
  return join(env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'vexlan')
}
