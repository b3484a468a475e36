import { parsePngChunks } from '../../protocol/pictures/png_chunks.ts'
import { embedSnapshotMetadata } from '../../protocol/pictures/snapshot_metadata.ts'
import type { PersistentThumbnailMeta } from '../../protocol/workspace/tabs.ts'
import { type TabRow, tabRow } from './rows.ts'
import type { WorkspaceStores } from './stores.ts'

export function thumbnailMeta({ thumbnail_at_ms }: TabRow): PersistentThumbnailMeta | undefined {
  return thumbnail_at_ms === null ? undefined : { updatedAtMs: thumbnail_at_ms, persistAllowed: true }
}

export function readThumbnail(stores: WorkspaceStores, tabId: number): Uint8Array | undefined {
  const sql = 'SELECT image FROM tab_thumbnail WHERE tab_id = ?'
  return stores.of(tabId).get<{ image: Uint8Array }>(sql, tabId)?.image
}

/** A picture that may not be kept still removes the older one: that one shows another page. */
export function storeThumbnail(
  stores: WorkspaceStores,
  tabId: number,
  { image, persistAllowed }: { image: Uint8Array; persistAllowed: boolean },
): void {
  tabRow(stores, tabId)
  const db = stores.of(tabId)
  db.run('DELETE FROM tab_thumbnail WHERE tab_id = ?', tabId)
  if (persistAllowed) db.run('INSERT INTO tab_thumbnail (tab_id, image) VALUES (?, ?)', tabId, image)
  db.run('UPDATE tab SET thumbnail_at_ms = ? WHERE id = ?', persistAllowed ? Date.now() : null, tabId)
}

/** What they take up in the database. Private ones are in no file. */
export function storedThumbnailBytes({ ordinary }: WorkspaceStores): number {
  const row = ordinary.get<{ bytes: number }>('SELECT total(length(image)) AS bytes FROM tab_thumbnail')
  return row?.bytes ?? 0
}

export function removeAllThumbnails(stores: WorkspaceStores): void {
  stores.transaction(() => {
    for (const db of stores.all) {
      db.run('DELETE FROM tab_thumbnail')
      db.run('UPDATE tab SET thumbnail_at_ms = NULL')
    }
  })
  // Whoever clears them wants the room back, and neither the database nor its log gets smaller by itself.
  stores.ordinary.run('VACUUM')
  stores.ordinary.get('PRAGMA wal_checkpoint(TRUNCATE)')
}

interface TakenPicture {
  readonly frame: string
  readonly tabId: string
  readonly devicePixelRatio: number
}

let pictureCount = 0

/** The file with a note of what it shows. */
export function describePicture(
  file: Uint8Array,
  { frame, tabId, devicePixelRatio }: TakenPicture,
): Uint8Array {
  const png = parsePngChunks(file)
  if (!png) throw new Error('a page gave no picture')
  const [width, height] = [png.width / devicePixelRatio, png.height / devicePixelRatio]
  const page = { left: 0, top: 0, width, height }
  return embedSnapshotMetadata(
    {
      frame,
      group: 0,
      source: { sourceId: ++pictureCount, sourceKey: tabId, sourceRevision: 0, sourceState: 0 },
      geometry: { epoch: 1, width, height, image: page, viewport: page, devicePixelRatio },
    },
    file,
  )
}
