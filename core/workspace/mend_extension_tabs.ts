import { posix } from 'node:path'
import { extensionFilesDomain } from '../../protocol/filter_rules.ts'
import { glob } from '../../protocol/match_patterns.ts'
import type { WritableDb } from '../runtime/database.ts'
import { parseJson } from '../runtime/parse_json.ts'

interface Extension {
  readonly id: string
  readonly manifest: string
}

/**
 * Earlier versions have stored pages of extensions by an address that led there only until the next start. They get the
 * one that lasts, where one extension alone can have been meant. All others are gone.
 */
export function mendExtensionTabs(db: WritableDb): void {
  const entries = db.all<{ id: number; tabId: number; url: string }>(
    `SELECT id, tab_id AS tabId, url FROM navigation_entry WHERE url GLOB 'https://*.${extensionFilesDomain}/*'`,
  )
  if (entries.length === 0) return
  const extensions = db.all<Extension>('SELECT id, manifest FROM extension')
  for (const { id, url } of entries) {
    const { pathname, search, hash } = new URL(url)
    const [owner, ...others] = extensions.filter((extension) => opensToPages(extension, pathname))
    if (owner && others.length === 0) {
      const lasting = `chrome-extension://${owner.id}${pathname}${search}${hash}`
      db.run('UPDATE navigation_entry SET url = ? WHERE id = ?', lasting, id)
    } else db.run('DELETE FROM navigation_entry WHERE id = ?', id)
  }
  // The last one of a window stays, as a start page.
  for (const tabId of new Set(entries.map((entry) => entry.tabId)))
    db.run(
      `DELETE FROM tab WHERE id = ? AND NOT EXISTS (SELECT 1 FROM navigation_entry WHERE tab_id = tab.id)
        AND EXISTS (SELECT 1 FROM tab AS other WHERE other.window_id = tab.window_id AND other.id <> tab.id)`,
      tabId,
    )
}

/** No other file could have had such an address. */
function opensToPages({ manifest }: Extension, path: string): boolean {
  const { web_accessible_resources: opened } = (parseJson(manifest) ?? {}) as Readonly<
    Record<string, unknown>
  >
  const patterns = Array.isArray(opened) ? opened.flatMap((part) => part?.resources ?? []) : []
  return patterns.some((pattern) => glob(encodeURI(posix.join('/', String(pattern))))(path))
}
