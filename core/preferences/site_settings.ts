import type { BrowserSiteSettings, BrowserSiteSettingsChange } from '../../protocol/preferences.ts'
import type { ReadableDb, WritableDb } from '../runtime/database.ts'

type Row = Omit<BrowserSiteSettings, 'desktop'> & { desktop: number | null }

export function readSiteSettings(db: ReadableDb, origin: string): BrowserSiteSettings {
  const row = db.get<Row>('SELECT * FROM site_setting WHERE origin = ?', origin)
  if (!row) return { origin, camera: 'ask', microphone: 'ask', location: 'ask' }
  return { ...row, desktop: row.desktop === null ? undefined : row.desktop === 1 }
}

export function changeSiteSettings(db: WritableDb, origin: string, change: BrowserSiteSettingsChange): void {
  // The column's name is the variant's: one of four that the union declares, never a text from outside.
  const value =
    change.tag === 'desktop'
      ? change.enabled === undefined
        ? null
        : Number(change.enabled)
      : change.permission
  db.run(
    `INSERT INTO site_setting (origin, ${change.tag}) VALUES (?, ?)
     ON CONFLICT (origin) DO UPDATE SET ${change.tag} = excluded.${change.tag}`,
    origin,
    value,
  )
}
