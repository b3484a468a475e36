import type { ReadableDb, WritableDb } from '../runtime/database.ts'
import { isPage, originOf } from './site_icons.ts'

/** Removes what is known of pages that no bookmark, open tab or visit names any more. */
export function forgetSites(db: WritableDb): void {
  db.run(`DELETE FROM site_page WHERE ${isPage}
    AND NOT EXISTS (SELECT 1 FROM visited_address WHERE url = address)
    AND NOT EXISTS (SELECT 1 FROM bookmark_node WHERE url = address)
    AND address NOT IN (SELECT url FROM navigation_entry)`)
  for (const site of unvisitedSites(db)) db.run('DELETE FROM site_page WHERE address = ?', site)
  // Also those that could not be had: their addresses name the site.
  db.run('DELETE FROM site_icon WHERE id NOT IN (SELECT icon_id FROM site_page_icon)')
  db.run('DELETE FROM site_cover WHERE page_url NOT IN (SELECT address FROM site_page)')
}

/** Origins stand for all pages of their site. */
function unvisitedSites(db: ReadableDb): readonly string[] {
  // "0" follows "/": all that begins with the site and a slash lies between them.
  const isOfSite = `url >= address || '/' AND url < address || '0'`
  const sites = db.all<{ address: string }>(`SELECT address FROM site_page WHERE NOT ${isPage}
    AND NOT EXISTS (SELECT 1 FROM visited_address WHERE ${isOfSite})
    AND NOT EXISTS (SELECT 1 FROM bookmark_node WHERE ${isOfSite})`)
  if (sites.length === 0) return []
  const open = db.all<{ url: string }>('SELECT DISTINCT url FROM navigation_entry')
  const openSites = new Set(open.map(({ url }) => originOf(url)))
  return sites.map(({ address }) => address).filter((site) => !openSites.has(site))
}
