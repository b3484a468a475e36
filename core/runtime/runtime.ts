import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { InitError } from '../../protocol/errors.ts'
import {
  clearLocalData,
  createNativeRuntime,
  createSyncVault,
  getNativeBuildInfo,
  initializeRuntime,
  localSyncDeviceId,
  setInstallationId,
  takeRecordedFaults,
} from '../../protocol/runtime.ts'
import { Handle, OperationError } from '../../protocol/wire/wire.ts'
import { fail } from './answers.ts'
import type { Core } from './core.ts'
import { Database, type WritableDb } from './database.ts'
import { clearDataFiles, isInside } from './local_data.ts'
import { migrate } from './migrations.ts'

export function answerRuntime(core: Core): void {
  const { answer, options } = core
  answer(createNativeRuntime, () => Handle.standing('NativeRuntime'))
  answer(initializeRuntime, ({ dbPath, userUuid }) => openRuntime(core, dbPath, userUuid))
  answer(takeRecordedFaults, () => core.faults.takeAll())
  answer(getNativeBuildInfo, () =>
    JSON.stringify({ version: options.appVersion, buildNumbers: [options.buildNumber] }),
  )
  answer(clearLocalData, ({ dbPath }) => {
    core.close()
    clearDataFiles(options.supportFolder, dbPath)
  })

  answer(createSyncVault, () => Handle.standing('SyncVault'))
  answer(localSyncDeviceId, () => deviceId(core.db()))
  answer(setInstallationId, ({ installationId }) => {
    core.db().run("INSERT OR REPLACE INTO installation (name, value) VALUES ('id', ?)", installationId)
  })
}

/** Opening again what is open already changes nothing. */
export function openRuntime(core: Core, dbPath: string, userUuid: string): void {
  if (core.open?.dbPath === dbPath && core.open.userUuid === userUuid) return
  if (core.open)
    fail(InitError, InitError.of.service({ field0: `the core already runs on ${core.open.dbPath}` }))
  if (!/^[0-9a-f-]{36}$/i.test(userUuid)) fail(InitError, InitError.of.invalidUser({ field0: userUuid }))
  if (!isInside(core.options.supportFolder, dbPath)) {
    fail(InitError, InitError.of.storage({ field0: `${dbPath} is outside the data folder` }))
  }
  let database: Database | undefined
  try {
    mkdirSync(dirname(dbPath), { recursive: true })
    database = new Database(dbPath)
    migrate(database)
  } catch (error) {
    database?.close()
    if (error instanceof OperationError) throw error
    const fault = core.faults.record(error, { kind: 'error', operation: 'initializeRuntime' })
    fail(InitError, InitError.of.database({ message: (error as Error).message, fault }))
  }
  core.open = { dbPath, userUuid, database }
}

function deviceId(db: WritableDb): string {
  db.run("INSERT OR IGNORE INTO installation (name, value) VALUES ('deviceId', ?)", crypto.randomUUID())
  const row = db.get<{ value: string }>("SELECT value FROM installation WHERE name = 'deviceId'")
  return row?.value ?? ''
}
