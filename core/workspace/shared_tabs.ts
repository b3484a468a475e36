import { createHash } from 'node:crypto'
import { withoutPdfViewer } from '../../protocol/pdf_address.ts'
import type { CloudDeviceTabs } from '../../protocol/sync.ts'
import type { ReadableDb, WritableDb } from '../runtime/database.ts'
import { deviceId } from '../runtime/runtime.ts'
import { iconDisplay, originOf } from '../site_identity/site_icons.ts'
import { rowAccess, SharedRows } from '../sync/shared_rows.ts'
import { deviceTabFields, tabIconFields } from './tables.ts'

interface SharedTab {
  readonly id: string
  readonly url: string
  readonly title: string | null
  readonly activeAtMs: number
  readonly icon?: string | undefined
}

interface DeviceRow {
  readonly id: string
  readonly name: string
  readonly told_at_ms: number
  readonly tabs: string
}

const place = { category: 'tabs', screens: 'device_tabs' } as const
const iconUse = { pixelSize: 32, minimumPixelSize: 16, colorScheme: 'light' } as const
const mostTabs = 500
/** Our own pages are on every device anyway. */
const isShared = ({ url }: { readonly url: string }) => /^https?:/i.test(url)

/** Each device tells of its own tabs. Nobody changes those of another. */
export const sharedDeviceTabs = new SharedRows({
  ...place,
  kind: 'device_tabs',
  ...rowAccess({ table: 'device_tabs', key: 'id', fields: deviceTabFields }),
  prepare: (db, { deviceName }) => tellOwnTabs(db, deviceName),
  // Those of the devices of another account.
  forgetOthers: (db) => void db.run('DELETE FROM device_tabs'),
})

export const sharedTabIcons = new SharedRows({
  ...place,
  kind: 'tab_icon',
  ...rowAccess({ table: 'device_tab_icon', key: 'id', fields: tabIconFields }),
  forgetOthers: (db) => void db.run('DELETE FROM device_tab_icon'),
})

/** Private tabs lie in a database of their own. */
function readOwnTabs(db: ReadableDb): SharedTab[] {
  const tabs = db.all<SharedTab>(
    `SELECT CAST(tab.id AS TEXT) AS id, url, title, last_active_at_ms AS activeAtMs FROM tab
      JOIN browser_window ON browser_window.id = window_id
      JOIN navigation_entry ON tab_id = tab.id AND navigation_entry.history_index = tab.history_index
      WHERE type = 'normal' ORDER BY last_active_at_ms DESC LIMIT ?`,
    mostTabs,
  )
  return tabs.map((tab) => ({ ...tab, url: withoutPdfViewer(tab.url) })).filter(isShared)
}

function tellOwnTabs(db: WritableDb, deviceName: string): void {
  const id = deviceId(db)
  const own = readOwnTabs(db)
  const known = db.get<DeviceRow>('SELECT * FROM device_tabs WHERE id = ?', id)
  const wasTold = db.get("SELECT 1 FROM sync_record WHERE kind = 'device_tabs' AND id = ?", id) !== undefined
  const told = ((known ? JSON.parse(known.tabs) : []) as SharedTab[]).map(({ icon: _, ...tab }) => tab)
  const isSame = known?.name === deviceName && JSON.stringify(own) === JSON.stringify(told)
  // Looking for hundreds of icons takes its time.
  if (isSame || (!wasTold && own.length === 0)) return
  const tabs = own.map((tab) => ({ ...tab, icon: keepIcon(db, tab.url) }))
  db.run(
    `INSERT INTO device_tabs (id, name, told_at_ms, tabs)
      VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET name = excluded.name,
      told_at_ms = excluded.told_at_ms, tabs = excluded.tabs`,
    ...[id, deviceName, Date.now(), JSON.stringify(tabs)],
  )
  db.run(`DELETE FROM device_tab_icon WHERE id NOT IN (
    SELECT coalesce(tab.value ->> '$.icon', '') FROM device_tabs, json_each(tabs) AS tab)`)
}

/** By its content, so that a site's name is nowhere in it. */
function keepIcon(db: WritableDb, url: string): string | undefined {
  if (!originOf(url)) return undefined
  const { iconBytes } = iconDisplay(db, url, iconUse)
  if (!iconBytes) return undefined
  const id = createHash('sha256').update(iconBytes).digest('base64url').slice(0, 22)
  const image = Buffer.from(iconBytes).toString('base64')
  db.run('INSERT INTO device_tab_icon (id, image) VALUES (?, ?) ON CONFLICT DO NOTHING', id, image)
  return id
}

/** Those that were used last come first. */
export function readOtherDeviceTabs(db: WritableDb): CloudDeviceTabs[] {
  const rows = db.all<DeviceRow>(
    'SELECT * FROM device_tabs WHERE id <> ? ORDER BY told_at_ms DESC',
    deviceId(db),
  )
  return rows.map(({ id, name, told_at_ms, tabs }) => ({
    device: { deviceId: id, deviceName: name, updatedAtMs: told_at_ms, isThisDevice: false },
    tabs: (JSON.parse(tabs) as readonly SharedTab[]).filter(isShared).map((tab) => ({
      tabId: tab.id,
      url: tab.url,
      title: tab.title ?? undefined,
      isLocked: false,
      lastActiveAtMs: tab.activeAtMs,
      icon: iconOf(db, tab.icon),
    })),
  }))
}

function iconOf(db: ReadableDb, id: string | undefined): Uint8Array | undefined {
  if (id === undefined) return undefined
  const row = db.get<{ image: string }>('SELECT image FROM device_tab_icon WHERE id = ?', id)
  return row && Buffer.from(row.image, 'base64')
}
