import { longest } from '../../protocol/page_lengths.ts'
import { parsePngChunks } from '../../protocol/pictures/png_chunks.ts'
import type {
  FetchedIcon,
  IconCandidate,
  IconColorScheme,
  IconKind,
  SiteIconDisplay,
  SiteIdentityObservation,
} from '../../protocol/site_identity.ts'
import type { ReadableDb, WritableDb } from '../runtime/database.ts'
import { bestIcon, type IconUse, iconsWorthLoading } from './choose_icon.ts'

const dayMs = 24 * 3600_000
/** Then a site may show a new icon under the old address, or have mended a missing one. */
const freshMs = { loaded: 7 * dayMs, missing: dayMs }
/** Older ones show their site's icon. */
const mostPages = 5000

/** An origin has nothing behind its host. */
export const isPage = "address LIKE 'http%//%/%'"

/** None for what is no web page. */
export function originOf(url: string): string | undefined {
  return /^https?:/i.test(url) ? URL.parse(url)?.origin : undefined
}

export function planFetches(
  db: ReadableDb,
  declared: readonly IconCandidate[],
  iconPixels: number,
  colorScheme: IconColorScheme,
): readonly IconCandidate[] {
  const known = new Map(
    declared.map(({ url }) => [
      url,
      db.get<{ id: number; isFresh: number; isMissing: number }>(
        `SELECT id, fresh_until_ms > ? AS isFresh,
          NOT EXISTS (SELECT 1 FROM site_icon_picture WHERE icon_id = id) AS isMissing
          FROM site_icon WHERE href = ?`,
        Date.now(),
        url,
      ),
    ]),
  )
  const possible = declared.filter(({ url }) => !known.get(url)?.isMissing || !known.get(url)?.isFresh)
  return iconsWorthLoading(possible, iconPixels, colorScheme).filter(({ url }) => !known.get(url)?.isFresh)
}

/** Answers whether any page looks different now. */
export function storeIcons(db: WritableDb, observation: SiteIdentityObservation): boolean {
  const { declaredIcons, fetchedIcons, iconPixels, colorScheme, pageUrl, aliasUrls, metadata } = observation
  const loaded = new Set(fetchedIcons.map(({ url }) => url))
  for (const { url, kind } of planFetches(db, declaredIcons, iconPixels, colorScheme)) {
    if (!loaded.has(url)) storeIcon(db, { url, kind }, freshMs.missing)
  }
  const fetchedByUrl = Map.groupBy(fetchedIcons, ({ url }) => url)
  for (const [url, [first, ...others]] of fetchedByUrl) if (first) storePictures(db, url, [first, ...others])

  const icons = declaredIcons.flatMap(({ url }) => {
    const sql = `SELECT id, kind, 1 AS isFresh FROM site_icon WHERE href = ?
      AND EXISTS (SELECT 1 FROM site_icon_picture WHERE icon_id = id)`
    return db.get<LinkedIcon>(sql, url) ?? []
  })
  const isStored = (url: string) => url.length <= longest.storedAddress && originOf(url)
  const addresses = new Set([pageUrl, ...aliasUrls].filter(isStored))
  const origin = originOf(pageUrl)
  if (origin) addresses.add(origin)
  const siteIcons = origin ? linkedIcons(db, origin) : []
  // Until now it had the icon of its site.
  let isChanged = fetchedIcons.length > 0 || (siteIcons.length > 0 && !isSeen(db, pageUrl))
  for (const address of addresses) {
    const told = address === pageUrl && metadata ? JSON.stringify(metadata) : null
    db.run(
      `INSERT INTO site_page (address, metadata, seen_at_ms) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET
        metadata = coalesce(excluded.metadata, metadata), seen_at_ms = excluded.seen_at_ms`,
      address,
      told,
      Date.now(),
    )
    // A page whose icons can't be had keeps those that it had.
    if (icons.length > 0 && linkIcons(db, address, icons, siteIcons)) isChanged = true
  }
  dropOldPages(db)
  return isChanged
}

function dropOldPages(db: WritableDb): void {
  const { count } = db.get<{ count: number }>('SELECT count(*) AS count FROM site_page') ?? { count: 0 }
  // Not one by one: each time costs a look at all.
  if (count < mostPages * 1.1) return
  db.run(
    `DELETE FROM site_page WHERE address IN (
      SELECT address FROM site_page WHERE ${isPage}
        AND NOT EXISTS (SELECT 1 FROM bookmark_node WHERE url = address)
      ORDER BY seen_at_ms DESC LIMIT -1 OFFSET ?
    )`,
    mostPages / 2,
  )
}

function storeIcon(db: WritableDb, { url, kind }: { url: string; kind: IconKind }, freshForMs: number): void {
  const sql = `INSERT INTO site_icon (href, kind, fresh_until_ms) VALUES (?, ?, ?)
    ON CONFLICT (href) DO UPDATE SET kind = excluded.kind, fresh_until_ms = excluded.fresh_until_ms`
  db.run(sql, url, kind, Date.now() + freshForMs)
}

function storePictures(
  db: WritableDb,
  url: string,
  pictures: readonly [FetchedIcon, ...FetchedIcon[]],
): void {
  storeIcon(db, pictures[0], freshMs.loaded)
  const id = db.get<{ id: number }>('SELECT id FROM site_icon WHERE href = ?', url)?.id ?? 0
  db.run('DELETE FROM site_icon_picture WHERE icon_id = ?', id)
  for (const { bytes, colorScheme } of pictures) {
    const pixels = parsePngChunks(bytes)?.width
    if (pixels === undefined) continue
    db.run(
      'INSERT OR REPLACE INTO site_icon_picture (icon_id, color_scheme, pixels, image) VALUES (?, ?, ?, ?)',
      id,
      colorScheme,
      pixels,
      bytes,
    )
  }
}

interface LinkedIcon {
  readonly id: number
  readonly kind: IconKind
  readonly isFresh: number
}

function linkedIcons(db: ReadableDb, address: string): readonly LinkedIcon[] {
  const sql = `SELECT id, kind, fresh_until_ms > ? AS isFresh FROM site_page_icon
    JOIN site_icon ON site_icon.id = icon_id WHERE address = ?`
  return db.all<LinkedIcon>(sql, Date.now(), address)
}

/**
 * A manifest is read only while icons are missing. What a page therefore doesn't name, such as a large icon, it keeps
 * from before, or has from its site when it looks like it.
 */
function linkIcons(
  db: WritableDb,
  address: string,
  icons: readonly LinkedIcon[],
  siteIcons: readonly LinkedIcon[],
): boolean {
  const own = linkedIcons(db, address)
  const isLikeSite = icons.every(({ id }) => siteIcons.some((icon) => icon.id === id))
  const kept = (isLikeSite ? siteIcons : own).filter(
    ({ kind, isFresh }) => isFresh && !icons.some((icon) => icon.kind === kind),
  )
  const wanted = new Set([...icons, ...kept].map(({ id }) => id))
  if (own.length === wanted.size && own.every(({ id }) => wanted.has(id))) return false
  db.run('DELETE FROM site_page_icon WHERE address = ?', address)
  for (const id of wanted) db.run('INSERT INTO site_page_icon (address, icon_id) VALUES (?, ?)', address, id)
  return true
}

function isSeen(db: ReadableDb, url: string): boolean {
  const sql = 'SELECT 1 FROM site_page WHERE address = ? AND metadata IS NOT NULL AND seen_at_ms > 0'
  return db.get(sql, url) !== undefined
}

interface PictureRow {
  readonly id: number
  readonly kind: IconKind
  readonly colorScheme: IconColorScheme
  readonly pixels: number
}

/** The page's own icon; that of its site for one that nobody has seen: a host may hold the pages of several. */
export function iconDisplay(db: ReadableDb, url: string, use: IconUse): SiteIconDisplay {
  const origin = originOf(url)
  const label = (URL.parse(url)?.hostname ?? '').replace(/^www\./, '')
  for (const address of origin === undefined ? [] : isSeen(db, url) ? [url] : [url, origin]) {
    const pictures = db.all<PictureRow>(
      `SELECT picture.rowid AS id, kind, color_scheme AS colorScheme, pixels FROM site_page_icon
        JOIN site_icon ON site_icon.id = site_page_icon.icon_id
        JOIN site_icon_picture AS picture ON picture.icon_id = site_icon.id WHERE address = ?`,
      address,
    )
    const best = bestIcon(pictures, use)
    if (!best) continue
    const row = db.get<{ image: Uint8Array }>('SELECT image FROM site_icon_picture WHERE rowid = ?', best.id)
    return { iconBytes: row?.image, fallbackColor: siteColour(label), fallbackLabel: label }
  }
  return { iconBytes: undefined, fallbackColor: siteColour(label || url), fallbackLabel: label }
}

/** Even in lightness, so that a white letter stands on each. */
const colours = [
  0xffad6d81, 0xffb16f6a, 0xffad7355, 0xffa37b47, 0xff928344, 0xff7c8b4f, 0xff639162, 0xff4a9479, 0xff399390,
  0xff3c90a4, 0xff518ab1, 0xff6983b7, 0xff807bb4, 0xff9474a8, 0xffa46f97,
]

function siteColour(site: string): number | undefined {
  let hash = 0
  for (const letter of site) hash = (hash * 31 + (letter.codePointAt(0) ?? 0)) % 0x7fffffff
  return colours[hash % colours.length]
}
