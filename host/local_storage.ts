import { type Dirent, lstatSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { LocalStorageCategory, LocalStorageUsage } from '../protocol/profile_storage.ts'
import type { Profile } from './profile.ts'

export const snapshotFolder = 'hero_snapshots_v1'

/** Adds up the files below the profile. It takes a while with very many of them and belongs into a thread. */
export function scanLocalStorage({ folder, support, engine, temporary }: Profile): LocalStorageUsage {
  const usage = { databases: 0, favicons: 0, screenshots: 0, webData: 0, temporary: 0, logs: 0, other: 0 }
  const categories: Readonly<Record<string, LocalStorageCategory>> = {
    [join(support, snapshotFolder)]: 'screenshots',
    [join(support, 'logs')]: 'logs',
    [engine]: 'webData',
    [temporary]: 'temporary',
  }
  const open: { path: string; category: LocalStorageCategory }[] = [{ path: folder, category: 'other' }]
  for (let next = open.pop(); next; next = open.pop()) {
    const { path: parent, category } = next
    for (const entry of entriesOf(parent)) {
      const path = join(parent, entry.name)
      if (entry.isDirectory()) open.push({ path, category: categories[path] ?? category })
      else if (entry.isFile()) usage[categoryOf(entry.name, category)] += sizeOf(path)
    }
  }
  return usage
}

/** A database counts as one wherever it lies, but for the engine's own. */
function categoryOf(name: string, ofFolder: LocalStorageCategory): LocalStorageCategory {
  const isDatabase = /\.(sqlite|db)(-wal|-shm)?$/.test(name)
  return isDatabase && (ofFolder === 'other' || ofFolder === 'temporary') ? 'databases' : ofFolder
}

/** Files come and go while they are counted. */
function entriesOf(folder: string): readonly Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

function sizeOf(path: string): number {
  return lstatSync(path, { throwIfNoEntry: false })?.size ?? 0
}
