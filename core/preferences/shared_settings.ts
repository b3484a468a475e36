import { parseJson } from '../runtime/parse_json.ts'
import { rowAccess, SharedRows } from '../sync/shared_rows.ts'
import { ReaderRecord } from './reader_record.ts'
import { forgetElsewhere, readElsewhere } from './restored_settings.ts'
import { preferenceFields, readerArticleFields, siteSettingFields } from './tables.ts'

const place = { category: 'settings', screens: 'settings' } as const
const settings = rowAccess({ table: 'preference', key: 'name', fields: preferenceFields })

/** They describe this device. */
const staying = new Set(['layoutMode', 'cloudSync'])

type StartPage = Readonly<Record<string, unknown>>

const startPageOf = (value: unknown): StartPage => {
  const text = typeof value === 'string' ? parseJson(value) : undefined
  return ((typeof text === 'string' ? parseJson(text) : undefined) ?? {}) as StartPage
}

/**
 * What one device gives to another. A picture of the person's own lies in a file of this device: while it is shown,
 * nobody else has a background because of it, and it doesn't give way to theirs.
 */
function shareOf(page: StartPage, device: StartPage): StartPage {
  const staying = ['imagePath', 'useCustomImage']
  if (device.backgroundEnabled && device.useCustomImage) staying.push('backgroundEnabled', 'wallpaper')
  return Object.fromEntries(Object.entries(page).filter(([name]) => !staying.includes(name)))
}

export const sharedSettings = new SharedRows({
  ...place,
  kind: 'setting',
  ...settings,
  prepare: forgetElsewhere,
  read(db, name) {
    if (staying.has(name)) return undefined
    const value = readElsewhere(db, 'setting', name)
    const fields = value === undefined ? settings.read(db, name) : { value }
    if (!fields || name !== 'startPage') return fields
    const page = startPageOf(fields.value)
    return { value: JSON.stringify(JSON.stringify(shareOf(page, page))) }
  },
  write(db, name, fields) {
    if (staying.has(name)) return
    if (name !== 'startPage') return settings.write(db, name, fields)
    const own = startPageOf(settings.read(db, name)?.value)
    const page = { ...own, ...shareOf(startPageOf(fields.value), own) }
    settings.write(db, name, { value: JSON.stringify(JSON.stringify(page)) })
  },
})

export const sharedSiteSettings = new SharedRows({
  category: 'settings',
  screens: 'site_settings',
  kind: 'site_setting',
  ...rowAccess({ table: 'site_setting', key: 'origin', fields: siteSettingFields }),
})

export const sharedReaderArticles = new SharedRows({
  ...place,
  kind: 'reader_article',
  // Earlier versions kept them all in one text.
  prepare: (db) => void new ReaderRecord(() => db).read(),
  ...rowAccess({
    table: 'reader_article',
    key: 'id',
    fields: readerArticleFields,
    changedAt: 'turned_at_ms',
  }),
})
