import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { askAccountService } from '../core/account/ask_account_service.ts'
import { AccountFlowInput } from '../protocol/account.ts'
import { describeService, openFlow, submitToFlow } from '../protocol/account_service.ts'
import { Accounts } from '../server/account/accounts.ts'
import { hashOfPassword } from '../server/account/secrets.ts'
import { openStorage } from '../server/program/storage.ts'
import { type Bench, removeFolder } from './bench.ts'

export const accountBenches: Bench[] = [
  {
    name: 'the slowest step of an account sign-in with a password',
    unit: 'ms',
    aim: 'under 500',
    run: () => withServer(async (service) => [await slowestStep(service, 1), await slowestStep(service, 2)]),
  },
  {
    name: 'a small question to the account server during 100 sign-ins, 95th percentile',
    unit: 'ms',
    aim: 'under 100',
    run: () => withServer(async (service) => [await smallQuestion(service)]),
  },
]

const people = 100
const port = 8799
const password = 'correct horse'
const program = fileURLToPath(new URL('../server/program/run_server.ts', import.meta.url))

async function withServer(measure: (service: string) => Promise<number[]>): Promise<number[]> {
  const folder = mkdtempSync(join(tmpdir(), 'account-bench-'))
  writeFileSync(join(folder, 'settings.json'), JSON.stringify({ address: `127.0.0.1:${port}` }))
  const db = openStorage(folder)
  const accounts = new Accounts(db)
  const hash = await hashOfPassword(password)
  for (let person = 1; person <= people; person++)
    accounts.setPassword(accounts.add(emailOf(person)).id, hash)
  db.close()
  const server: ChildProcess = spawn(process.execPath, [program, '--folder', folder])
  try {
    await new Promise((resolve) => server.stdout?.once('data', resolve))
    return await measure(`http://127.0.0.1:${port}`)
  } finally {
    const ended = new Promise((resolve) => server.once('exit', resolve))
    server.kill()
    await ended
    removeFolder(folder)
  }
}

function emailOf(person: number): string {
  return `person${person}@example.com`
}

async function slowestStep(service: string, person: number): Promise<number> {
  const key = crypto.getRandomValues(new Uint8Array(32)).toHex()
  const times: number[] = []
  const timed = async <T>(step: Promise<T>): Promise<T> => {
    const began = performance.now()
    const answer = await step
    times.push(performance.now() - began)
    return answer
  }
  const submit = (revision: bigint, input: AccountFlowInput) =>
    timed(askAccountService(service, submitToFlow, { key, revision, requestId: crypto.randomUUID(), input }))
  const { of } = AccountFlowInput
  const { revision } = await timed(askAccountService(service, openFlow, { key, type: 'passwordLogin' }))
  const asked = await submit(revision, of.submitEmail({ email: emailOf(person) }))
  const { profile } = await submit(asked.revision, of.submitPassword({ password }))
  if (!profile) throw new Error('nobody is signed in')
  return Math.max(...times)
}

async function smallQuestion(service: string): Promise<number> {
  let isBusy = true
  const signingIn = Promise.all(
    Array.from({ length: people }, (_, index) => slowestStep(service, index + 1)),
  ).finally(() => {
    isBusy = false
  })
  const times: number[] = []
  while (isBusy) {
    const began = performance.now()
    await askAccountService(service, describeService, {})
    times.push(performance.now() - began)
  }
  await signingIn
  return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)] as number
}
