import { endLeftRuns, mendThreads } from '../ai/threads/mend_threads.ts'
import { forgetStoredPrivateThreads } from '../ai/threads/private_threads.ts'
import { mendBookmarks } from '../bookmarks/bookmark_tree.ts'
import { addDefaultBookmarks } from '../bookmarks/default_bookmarks.ts'
import { bookmarkTablesKeptByTriggers } from '../bookmarks/tables.ts'
import { visitsKnownElsewhere } from '../history/visits_known_elsewhere.ts'
import { tablesKeptByTriggers } from '../omnibox/tables.ts'
import { mendPreferences } from '../preferences/mend_preferences.ts'
import { tablesOf } from '../rescue/copy_rows.ts'
import { noteLostTables, readLostData } from '../rescue/lost_data.ts'
import {
  DamageError,
  finishRescue,
  forgetCopyOfDamaged,
  isDamage,
  isMarkedDamaged,
  markDamaged,
  rescueDatabase,
} from '../rescue/rescue_database.ts'
import { notePlaces, readNotedPlaces } from '../rescue/tree_places.ts'
import { hasWrongTypes } from '../rescue/wrong_types.ts'
import { dropRemovals, noteAgain, stopNoting } from '../sync/rescued_tables.ts'
import { withoutNoting } from '../sync/shared_data.ts'
import { mendExtensionTabs } from '../workspace/mend_extension_tabs.ts'
import { mendWorkspace } from '../workspace/mend_workspace.ts'
import { Database } from './database.ts'
import { cutLongVisits, mendLongValues } from './mend_long_values.ts'
import { mendTexts } from './mend_texts.ts'
import { migrate, schemaVersionOf } from './migrations.ts'

/** What is only in the log is lost when the power fails, or the log. */
const settleAfterMs = 10_000

export interface OpenedStorage {
  readonly database: Database
  /** Rows that made no sense, and cost only themselves. */
  readonly mendedRows: number
  /** The file was damaged, and a new one has taken its place. */
  readonly isRescued: boolean
}

/** Opens the database, whatever has happened to it: what can be read is there afterwards. */
export function openStorage(path: string): OpenedStorage {
  finishRescue(path)
  if (isMarkedDamaged(path) && rescue(path)) return openRescued(path)
  try {
    return open(path, { isRescued: false })
  } catch (error) {
    if (!isDamage(error) || !rescue(path)) throw error
    return openRescued(path)
  }
}

function openRescued(path: string): OpenedStorage {
  const opened = open(path, { isRescued: true })
  const { lost, gone } = readLostData(opened.database)
  // Where nothing is missing, nobody hears of the copy.
  if (lost.length + gone.length === 0) forgetCopyOfDamaged(path)
  return opened
}

function open(path: string, { isRescued }: Pick<OpenedStorage, 'isRescued'>): OpenedStorage {
  const database = new Database(path)
  try {
    // None can have come through the rescue.
    if (!isRescued && hasWrongTypes(database, 'otherTables')) throw new DamageError('a value of a wrong type')
    // All that was in its log is gone with the log.
    const noted = schemaVersionOf(database) === 0 ? readNotedPlaces(path) : undefined
    migrate(database)
    if (noted) {
      const tables = new Set(tablesOf(database).map(({ name }) => name))
      noteLostTables(database, tables.difference(new Set(noted.emptyTables)))
    }
    const mendedRows = withoutNoting(database, () => {
      const brokenTexts = mendTexts(database)
      addDefaultBookmarks(database)
      endLeftRuns(database)
      mendExtensionTabs(database)
      return (
        brokenTexts +
        mendLongValues(database) +
        mendPreferences(database) +
        mendWorkspace(database) +
        mendBookmarks(database) +
        mendThreads(database)
      )
    })
    forgetStoredPrivateThreads(database)
    settle(database, path)
    database.beforeClose(() => settle(database, path))
    let areVisitsChecked = false
    database.afterChanges(settleAfterMs, () => {
      if (!areVisitsChecked) checkVisits(database, path)
      areVisitsChecked = true
      settle(database, path)
    })
    return { database, mendedRows, isRescued }
  } catch (error) {
    database.close()
    throw error
  }
}

/** There may be too many of them to look through at the start. */
function checkVisits(database: Database, path: string): void {
  try {
    withoutNoting(database, () => cutLongVisits(database))
    if (hasWrongTypes(database, 'longTables')) markDamaged(path)
  } catch (error) {
    if (!isDamage(error)) throw error
    markDamaged(path)
  }
}

/** Brings what was written from the log into the file itself. Without room for it, it waits for the next change. */
function settle(database: Database, path: string): void {
  try {
    database.get('PRAGMA wal_checkpoint(PASSIVE)')
    notePlaces(database, path)
  } catch {}
}

function rescue(path: string): boolean {
  return rescueDatabase(path, {
    makeTables(db, version) {
      migrate(db, version)
      stopNoting(db)
    },
    derivedTables: { ...tablesKeptByTriggers, ...bookmarkTablesKeptByTriggers },
    knownElsewhere: [visitsKnownElsewhere],
    onSaved(db, { lost, pieced }) {
      dropRemovals(db, pieced)
      noteAgain(db)
      noteLostTables(db, lost)
    },
  })
}
