import type { SyncStorageCategories } from '../../../protocol/sync.ts'

/** As the texts of the storage name them. */
type Group = 'threads' | 'images' | 'history' | 'bookmarks' | 'tabs' | 'settings'

const groups: Readonly<Record<string, Group>> = {
  agent_thread: 'threads',
  agent_thread_index: 'threads',
  agent_thread_record_registry: 'threads',
  agent_images: 'images',
  history: 'history',
  bookmark: 'bookmarks',
  browser_device_tabs: 'tabs',
}

interface GroupSize {
  readonly group: Group
  readonly bytes: number
}

/**
 * The largest first. The sizes are estimates from before compression: they are scaled so that together they are exactly
 * what is used.
 */
export function storageGroups(
  entries: SyncStorageCategories['entries'],
  usedBytes: number,
): readonly GroupSize[] {
  const sums = new Map<Group, number>()
  for (const { kind, bytes } of entries) {
    const group = Object.hasOwn(groups, kind) ? (groups[kind] ?? 'settings') : 'settings'
    sums.set(group, (sums.get(group) ?? 0) + Number(bytes))
  }
  const sorted = [...sums].sort(([, one], [, other]) => other - one)
  const total = sorted.reduce((sum, [, bytes]) => sum + bytes, 0)
  let running = 0
  let shown = 0
  return sorted.map(([group, bytes]) => {
    running += bytes
    const upTo = total === 0 ? 0 : running === total ? usedBytes : Math.round((usedBytes * running) / total)
    const size = upTo - shown
    shown = upTo
    return { group, bytes: size }
  })
}
