import { isDeepStrictEqual } from 'node:util'
import { type ExtensionAbout, extensionEngine } from '../../../protocol/extensions.ts'
import type { WritableDb } from '../../runtime/database.ts'
import { deviceId } from '../../runtime/runtime.ts'
import { rowAccess, SharedRows } from '../../sync/shared_rows.ts'
import { catalogFields, deviceExtensionFields } from '../tables.ts'

const place = { category: 'extensions', screens: 'extensions' } as const

/** What the person wants. The packages themselves come from the stores, on each device. */
export const sharedCatalog = new SharedRows({
  ...place,
  kind: 'extension',
  ...rowAccess({
    table: 'extension_catalog',
    key: 'id',
    fields: catalogFields,
    fixed: { engine: extensionEngine },
  }),
})

/** Each device tells what is on it. */
export const sharedDeviceExtensions = new SharedRows({
  ...place,
  kind: 'extension_device',
  ...rowAccess({ table: 'extension_device', key: 'id', fields: deviceExtensionFields }),
  prepare: tellOwnExtensions,
  forgetOthers: (db) => void db.run('DELETE FROM extension_device'),
})

/** Enough to recognise an extension that isn't there yet. */
const longestDescription = 240

function tellOwnExtensions(db: WritableDb): void {
  const here = deviceId(db)
  const extensions = db.all<ExtensionAbout>(
    'SELECT id, version, description FROM extension ORDER BY position',
  )
  const installed = extensions.map(({ id }) => id)
  const known = db.get<{ installed: string; had: string; about: string }>(
    'SELECT * FROM extension_device WHERE id = ?',
    here,
  )
  if (!known && installed.length === 0) return
  const before: readonly string[] = known ? [...JSON.parse(known.had), ...JSON.parse(known.installed)] : []
  const had = [...new Set(before)].filter((id) => !installed.includes(id))
  const about = extensions.map(({ description, ...rest }) => ({
    ...rest,
    description: [...description].slice(0, longestDescription).join(''),
  }))
  const next = [installed, had, about].map((list) => JSON.stringify(list))
  if (isDeepStrictEqual(next, [known?.installed, known?.had, known?.about])) return
  db.run(
    'INSERT OR REPLACE INTO extension_device (id, installed, had, about) VALUES (?, ?, ?, ?)',
    here,
    ...next,
  )
}
