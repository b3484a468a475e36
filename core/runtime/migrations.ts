import { isDeepStrictEqual } from 'node:util'
import { ClientSchemaMigrationError, InitError } from '../../protocol/errors.ts'
import { OperationError } from '../../protocol/wire/wire.ts'
import { accountDeviceTable, accountTables } from '../account/tables.ts'
import { adaptationTables, adaptationWithoutAddress } from '../ai/adaptation/tables.ts'
import { agentSiteTable } from '../ai/agent/tables.ts'
import { aiProviderTables, providerKeyColumn, sharedProviderTables } from '../ai/providers/tables.ts'
import {
  agentThreadTables,
  answerStartColumn,
  removedTurnNames,
  sharedThreadTables,
  timeOfAnswers,
  turnNames,
} from '../ai/threads/tables.ts'
import { bookmarkTables, chosenBookmarkPlaces, sharedBookmarkTables } from '../bookmarks/tables.ts'
import { downloadTables } from '../downloads/tables.ts'
import { aboutExtensionsColumn, extensionLibraryTables, extensionTables } from '../extensions/tables.ts'
import { seenGuideTable } from '../feature_guides/tables.ts'
import { historyTables, sharedVisitTables } from '../history/tables.ts'
import {
  dropWindowCursor,
  modelReviewColumn,
  renewedBookTexts,
  studyTables,
  writtenAnswersInSight,
} from '../learning/store/study_tables.ts'
import { learningTables } from '../learning/store/tables.ts'
import { omniboxTables } from '../omnibox/tables.ts'
import {
  preferenceTables,
  restoredSettingTable,
  settingFileTable,
  sharedPreferenceTables,
  toldSettingTable,
} from '../preferences/tables.ts'
import { isDamage, isOuterFault } from '../rescue/damage.ts'
import { siteIdentityTables } from '../site_identity/tables.ts'
import { joinedVaultColumn, newRecordColumn, rewritingTimeColumn, syncTables } from '../sync/tables.ts'
import { syncVaultTable, vaultLockedWithSession } from '../sync/vault/tables.ts'
import {
  declinedVersionColumn,
  originColumn,
  sharedScriptTables,
  unpublishedColumn,
  userScriptTables,
} from '../userscripts/tables.ts'
import { cutLongValues } from '../workspace/cut_long_values.ts'
import { deviceTabTables, keptAnswerTable, keptSessionTable, workspaceTables } from '../workspace/tables.ts'
import { fail } from './answers.ts'
import { Database, type ReadableDb } from './database.ts'
import { dropTriggers, renewTriggers } from './noted_tables.ts'

const installationTable = `
  CREATE TABLE installation (
    name TEXT PRIMARY KEY,
    value TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;
`

/**
 * The schema's steps in order; a step's number is its place in this list. Released steps are never changed or
 * removed, only followed by new ones.
 */
const migrations: readonly string[] = [
  installationTable,
  preferenceTables,
  historyTables,
  workspaceTables,
  omniboxTables,
  cutLongValues,
  bookmarkTables,
  siteIdentityTables,
  downloadTables,
  aiProviderTables,
  agentThreadTables,
  userScriptTables,
  agentSiteTable,
  accountTables,
  declinedVersionColumn,
  extensionTables,
  answerStartColumn,
  learningTables,
  accountDeviceTable,
  adaptationTables,
  adaptationWithoutAddress,
  unpublishedColumn,
  studyTables,
  syncVaultTable,
  syncTables,
  sharedBookmarkTables,
  sharedVisitTables,
  sharedPreferenceTables,
  sharedProviderTables,
  sharedScriptTables,
  deviceTabTables,
  settingFileTable,
  sharedThreadTables,
  seenGuideTable,
  extensionLibraryTables,
  vaultLockedWithSession,
  modelReviewColumn,
  chosenBookmarkPlaces,
  rewritingTimeColumn,
  removedTurnNames,
  dropWindowCursor,
  restoredSettingTable,
  turnNames,
  timeOfAnswers,
  toldSettingTable,
  aboutExtensionsColumn,
  joinedVaultColumn,
  originColumn,
  renewedBookTexts,
  newRecordColumn,
  providerKeyColumn,
  keptSessionTable,
  writtenAnswersInSight,
  keptAnswerTable,
]

export const latestSchemaVersion = migrations.length

export function schemaVersionOf(db: ReadableDb): number {
  return db.get<{ user_version: number }>('PRAGMA user_version')?.user_version ?? 0
}

/** Up to the latest version, unless the database takes the place of an older one. */
export function migrate(db: Database, target = latestSchemaVersion): void {
  const version = schemaVersionOf(db)
  const newest = Math.max(version, target)
  if (newest > latestSchemaVersion) {
    failMigration(
      ClientSchemaMigrationError.of.versionTooNew({ version: newest, latestVersion: latestSchemaVersion }),
    )
  }
  migrations.slice(version, target).forEach((step, index) => {
    const next = version + index + 1
    try {
      db.transaction(() => {
        dropTriggers(db)
        db.execute(step)
        db.execute(`PRAGMA user_version = ${next}`)
      })
    } catch (error) {
      if (isDamage(error) || isOuterFault(error)) throw error
      failMigration(
        ClientSchemaMigrationError.of.execute({ version: next, message: (error as Error).message }),
      )
    }
  })
  if (newest === latestSchemaVersion) renewTriggers(db)
}

export function isTooNew(error: unknown): boolean {
  const { value } = error instanceof OperationError ? error : {}
  return InitError.is(value) && value.tag === 'storageMigration' && value.field0.tag === 'versionTooNew'
}

/** By its tables and indexes: the number that tells the version may be damaged. */
export function isOfLatestVersion(trees: Readonly<Record<string, unknown>>): boolean {
  return latestSchema().every(({ name, type }) => type === 'trigger' || name in trees)
}

export function hasLatestSchema(db: ReadableDb): boolean {
  return isDeepStrictEqual(schemaOf(db), latestSchema())
}

function latestSchema(): ReturnType<typeof schemaOf> {
  const db = new Database(':memory:')
  try {
    migrate(db)
    return schemaOf(db)
  } finally {
    db.close()
  }
}

function schemaOf(db: ReadableDb): { type: string; name: string; sql: string | null }[] {
  return db.all('SELECT type, name, sql FROM sqlite_schema ORDER BY name')
}

function failMigration(error: Parameters<typeof InitError.of.storageMigration>[0]['field0']): never {
  fail(InitError, InitError.of.storageMigration({ field0: error }))
}
