import type { Database } from '../../core/runtime/database.ts'
import * as calls from '../../protocol/sync_service.ts'
import { errorReply, OperationError } from '../../protocol/wire/wire.ts'
import { Accounts } from '../account/accounts.ts'
import { refuseSession } from '../account/refusals.ts'
import { authErrorOf, ServiceAnswers, statusOfAuth } from '../program/service_answers.ts'
import { Categories } from './categories.ts'
import { Devices } from './devices.ts'
import { refuseSync, statusOf } from './refusals.ts'
import { Vaults } from './vaults.ts'

interface SyncOptions {
  /** Where the key to the server's halves lies. */
  readonly folder: string
  readonly limitBytes: number
}

interface Asker {
  readonly account: number
  readonly session: number
}

/** Everything that a browser may ask about what its person's devices share. */
export function answerSync(db: Database, { folder, limitBytes }: SyncOptions): ServiceAnswers<Asker> {
  const accounts = new Accounts(db)
  const [vaults, categories, devices] = [
    new Vaults(db, folder),
    new Categories(db, limitBytes),
    new Devices(db),
  ]
  const service = new ServiceAnswers<Asker>({
    path: '/sync/',
    mediaType: calls.syncMediaType,
    longestRequest: calls.longestSyncRequest + 64 * 1024,
    admit(_caller, { headers }) {
      const [, key = ''] = /^Bearer (\S+)$/.exec(headers.authorization ?? '') ?? []
      const found = accounts.ofSession(key) ?? refuseSession()
      return { account: found.account.id, session: found.sessionId }
    },
    replyFailure(error) {
      const refusal = refusalOf(error)
      const status = refusal.tag === 'auth' ? statusOfAuth(refusal.field0) : statusOf[refusal.tag]
      return { status, body: errorReply(calls.SyncRefusal, refusal) }
    },
  })
  const { answer } = service

  answer(calls.readVault, (_, { account }) => vaults.read(account))
  answer(calls.setUpVault, ({ id, ...lock }, { account }) => vaults.setUp(account, id, lock))
  answer(calls.openVault, ({ id, proof }, { account }) => vaults.open(account, id, proof))
  answer(calls.changeVaultPin, ({ id, oldProof, ...lock }, { account }) =>
    vaults.changePin(account, id, oldProof, lock),
  )

  answer(calls.readUsage, (_, { account }) => categories.usage(account))
  answer(calls.beginSync, ({ vault, deviceId, description }, { account, session }) => {
    vaults.require(account, vault)
    devices.note(account, session, deviceId, description)
    return { nowMs: Date.now(), categories: categories.all(account) }
  })
  answer(calls.finishSync, ({ deviceId }, { account }) => devices.noteSynced(account, deviceId))
  answer(calls.readFrames, ({ vault, category, from }, { account }) => {
    vaults.require(account, vault)
    return categories.read(account, category, from)
  })
  answer(calls.addFrames, ({ vault, category, ...change }, { account }) => {
    vaults.require(account, vault)
    return categories.add(account, category, change)
  })
  answer(calls.replaceFrames, ({ vault, category, knownAt, isLast, ...change }, { account }) => {
    vaults.require(account, vault)
    return categories.replace(account, category, change, { knownAt, isLast })
  })
  answer(calls.removeFrames, ({ vault, category, readUpTo, places }, { account }) => {
    vaults.require(account, vault)
    categories.remove(account, category, readUpTo, places)
  })
  answer(calls.clearCategory, ({ category }, { account }) => {
    if (!vaults.read(account)) refuseSync(calls.SyncRefusal.of.noVault())
    categories.clear(account, category)
    db.emptyLog()
  })
  answer(calls.reopenCategory, ({ category }, { account }) => categories.reopen(account, category))

  answer(calls.readDevices, (_, { account }) => devices.all(account))
  answer(calls.removeDevice, ({ deviceId }, { account }) => devices.remove(account, deviceId))
  return service
}

function refusalOf(error: unknown): calls.SyncRefusal {
  if (error instanceof OperationError && calls.SyncRefusal.is(error.value)) return error.value
  return calls.SyncRefusal.of.auth({ field0: authErrorOf(error) })
}
