import { withoutPdfViewer } from '../../protocol/pdf_address.ts'
import type { ReadableDb } from '../runtime/database.ts'
import { rowId, tabRow } from './rows.ts'
import type { WorkspaceStores } from './stores.ts'

export interface ShownPage {
  readonly url: string
  readonly title: string | undefined
  readonly hasThumbnail: boolean
}

/** What a tab shows, as far as it is stored. Without an address it is a new one. */
export function readShownPage(stores: WorkspaceStores, tabId: string): ShownPage {
  const id = rowId(tabId)
  const { history_index, thumbnail_at_ms } = tabRow(stores, id)
  const sql = 'SELECT url, title FROM navigation_entry WHERE tab_id = ? AND history_index = ?'
  const entry = stores.of(id).get<{ url: string; title: string | null }>(sql, id, history_index)
  return {
    url: withoutPdfViewer(entry?.url ?? ''),
    title: entry?.title ?? undefined,
    hasThumbnail: thumbnail_at_ms !== null,
  }
}

/**
 * For whoever tells the person of it. Pages of our own have only their address, which stands for their name: a page of the
 * web that calls itself like one must not pass for it.
 */
export function nameOfPage({
  title,
  url,
}: {
  readonly title?: string | undefined
  readonly url: string
}): string {
  return title && !/^\s*vexlan:/i.test(title) ? title : url
}

/** Of the tab that the next window begins with. */
export function frontUrl(db: ReadableDb): string | undefined {
  const sql = `SELECT url FROM browser_window
    JOIN tab ON tab.id = active_tab_id
    JOIN navigation_entry AS entry ON entry.tab_id = tab.id AND entry.history_index = tab.history_index
    WHERE type = 'normal' ORDER BY focus_order DESC LIMIT 1`
  return db.get<{ url: string }>(sql)?.url
}
