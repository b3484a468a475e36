import { channelMethods, int64, record, type ValueOf } from './wire/wire.ts'

const profileStorageMethod = channelMethods('net.vexlan.browser/profile_storage')

/** Bytes of the profile's files, by what they hold. */
export const LocalStorageUsage = record('LocalStorageUsage', {
  databases: int64,
  favicons: int64,
  screenshots: int64,
  webData: int64,
  temporary: int64,
  logs: int64,
  other: int64,
})
export type LocalStorageUsage = ValueOf<typeof LocalStorageUsage>
export type LocalStorageCategory = keyof LocalStorageUsage

export const MeasuredStorage = record('MeasuredStorage', {
  usage: LocalStorageUsage,
  /** The part of the web data that goes when the engine's caches are cleared. */
  engineCaches: int64,
})
export type MeasuredStorage = ValueOf<typeof MeasuredStorage>

export const profileStorage = {
  measure: profileStorageMethod('measure', { gives: MeasuredStorage }),
  /** Pictures of our own pages, which are taken again. */
  removeSnapshots: profileStorageMethod('removeSnapshots'),
}
