import { type Dirent, lstatSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { LocalStorageCategory, MeasuredStorage } from '../protocol/profile_storage.ts'
import type { Profile } from './profile.ts'

export const snapshotFolder = 'hero_snapshots_v1'

/** Adds up the files below the profile. It takes a while with very many of them and belongs into a thread. */
export function scanLocalStorage({ folder, support, engine, temporary }: Profile): MeasuredStorage {
  const usage = { databases: 0, favicons: 0, screenshots: 0, webData: 0, temporary: 0, logs: 0, other: 0 }
  const categories: Readonly<Record<string, LocalStorageCategory>> = {
    [join(support, snapshotFolder)]: 'screenshots',
    [join(support, 'logs')]: 'logs',
    [engine]: 'webData',
    [temporary]: 'temporary',
  }
  let engineCaches = 0
  const open: OpenFolder[] = [{ path: folder, category: 'other', isCache: false }]
  for (let next = open.pop(); next; next = open.pop()) {
    const { path: parent, category, isCache } = next
    for (const entry of entriesOf(parent)) {
      const path = join(parent, entry.name)
      if (entry.isDirectory()) {
        const isCacheBelow = isCache || (category === 'webData' && engineCacheFolders.has(entry.name))
        open.push({ path, category: categories[path] ?? category, isCache: isCacheBelow })
      } else if (entry.isFile()) {
        const size = sizeOf(path)
        usage[categoryOf(entry.name, category)] += size
        if (isCache && cachedFile.test(entry.name)) engineCaches += size
      }
    }
  }
  return { usage, engineCaches }
}

interface OpenFolder {
  readonly path: string
  readonly category: LocalStorageCategory
  readonly isCache: boolean
}

/** Each store of cookies has its own. Others, such as those for drawing, stay when the caches are cleared. */
const engineCacheFolders = new Set(['Cache', 'Code Cache'])
/** An empty cache has files too, which stay. */
const cachedFile = /^([\da-f]{16}_\w|f_[\da-f]{6})$/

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
