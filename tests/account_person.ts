import assert from 'node:assert/strict'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { TestContext } from 'node:test'
import { testCore } from '../core/runtime/test_core.ts'
import * as calls from '../protocol/account.ts'
import { AuthError } from '../protocol/errors.ts'
import { Handle, OperationError } from '../protocol/wire/wire.ts'
import type { AccountOptions } from '../server/account/account.ts'
import { type RunningServer, startServer } from '../server/program/server.ts'
import { firstSettings, type Settings } from '../server/program/settings.ts'
import { portToKeep } from './test_site.ts'

const flowSession = Handle.standing('AccountFlowSession')
export const session = Handle.standing('AccountSession')

/** An account server of the test's own. Its codes are read where whoever runs it would read them. */
export async function testServer(
  test: TestContext,
  settings: Partial<Settings> = {},
  options: Pick<AccountOptions, 'providers'> = {},
) {
  const folder = mkdtempSync(join(tmpdir(), 'account-server-'))
  const printed: string[] = []
  const print = (line: string) => printed.push(line)
  let running: RunningServer | undefined
  const port = await portToKeep()
  const start = async () => {
    const all = { ...firstSettings, address: `127.0.0.1:${port}`, ...settings }
    running = await startServer(folder, all, { print, ...options })
  }
  const stop = async () => {
    await running?.close()
    running = undefined
  }
  const withDatabase = <T>(work: (db: DatabaseSync) => T): T => {
    const db = new DatabaseSync(join(folder, 'server.sqlite'), { timeout: 5000 })
    try {
      return work(db)
    } finally {
      db.close()
    }
  }
  const read = (sql: string) => withDatabase((db) => Number(db.prepare(sql).get()?.value))
  await start()
  test.after(stop)
  return {
    folder,
    printed,
    start,
    stop,
    address: `http://127.0.0.1:${port}`,
    sessions: () => read('SELECT count(*) AS value FROM session'),
    /** When a device last came to the end of a sync run. */
    lastSyncAt: () => read('SELECT max(synced_at) AS value FROM sync_device'),
    /** As if another device had removed each of them. */
    endSessions: () => withDatabase((db) => db.exec('DELETE FROM session')),
    /** As if the time after too many wrong PINs had passed. */
    endPinWait: () => withDatabase((db) => db.exec('UPDATE sync_vault SET closed_until = 0')),
    codeFor(email: string): string {
      const line = printed.findLast((each) => each.startsWith(`Code for ${email}: `))
      return line?.split(': ')[1] ?? assert.fail(`nobody has sent ${email} a code`)
    },
  }
}

/** Somebody at a browser, who sees each step of a flow and answers it. */
export async function accountPerson(
  test: TestContext,
  address: string,
  folder?: string,
  options?: Parameters<typeof testCore>[1],
) {
  const core = testCore(folder, options)
  writeFileSync(join(core.folder, 'services.json'), JSON.stringify({ account: address }))
  await core.open()
  test.after(() => core.core.close())
  let flow: calls.AccountFlowSnapshot | undefined

  const keep = (next: calls.AccountFlowSnapshot) => {
    flow = next
    return next
  }
  const start = async (type: calls.AccountFlowType) => {
    const isSecurity = ['changePassword', 'changeEmail', 'deleteAccount'].includes(type)
    const operation = isSecurity ? calls.startAccountSecurityFlow : calls.startAccountFlow
    return keep(await core.call(operation, { session: flowSession, type: type as never }))
  }
  const submit = async (input: calls.AccountFlowInput) => {
    assert(flow, 'a flow is under way')
    const { ref, revision } = flow
    const requestId = crypto.randomUUID()
    return keep(
      await core.call(calls.submitAccountFlow, { session: flowSession, ref, revision, requestId, input }),
    )
  }
  const { of } = calls.AccountFlowInput
  const person = {
    ...core,
    start,
    submit,
    typeEmail: (email: string) => submit(of.submitEmail({ email })),
    typeCode: (code: string) => submit(of.submitCode({ code })),
    typePassword: (password: string) => submit(of.submitPassword({ password })),
    /** As the screen does after a start and after each failure. */
    async restore() {
      const state = await core.call(calls.restoreAccountFlow, { session: flowSession })
      flow = state.tag === 'pending' ? state.flow : undefined
      return state
    },
    async isSignedIn() {
      return (await person.restore()).tag === 'authenticated'
    },
  }
  return person
}

/** What a person is told, by the code and reason that select the text. */
export async function refusalOf(answer: Promise<unknown>): Promise<string> {
  const error = await answer.then(
    () => undefined,
    (thrown: unknown) => thrown,
  )
  const value = error instanceof OperationError && AuthError.is(error.value) ? error.value : undefined
  if (value?.tag === 'server') return `${value.status} ${value.message}`
  if (value?.tag === 'common') return value.field0.kind.tag
  return value?.tag ?? assert.fail(`no refusal but ${error}`)
}
