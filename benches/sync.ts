import { type ChildProcess, spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { insertNode } from '../core/bookmarks/bookmark_tree.ts'
import { testCore } from '../core/runtime/test_core.ts'
import { Accounts } from '../server/account/accounts.ts'
import { hashOfKey } from '../server/account/secrets.ts'
import { openStorage } from '../server/program/storage.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'

export const syncBenches: Bench[] = [
  {
    name: '100,000 records to the cloud',
    unit: 'ms',
    aim: 'under 10000',
    run: () => withAccount(async (account) => [(await firstRuns(account)).sent.ms]),
  },
  {
    name: '100,000 records from the cloud',
    unit: 'ms',
    aim: 'under 10000',
    run: () => withAccount(async (account) => [(await firstRuns(account)).read.ms]),
  },
  {
    name: 'small core call during a first sync run, 95th percentile',
    unit: 'ms',
    aim: 'under 15',
    run: () =>
      withAccount(async (account) => Object.values(await firstRuns(account)).map(({ waitMs }) => waitMs)),
  },
  {
    name: 'sync run without changes',
    unit: 'ms',
    aim: 'under 300',
    run: () => withAccount(runsWithoutChanges),
  },
  {
    name: 'records lost or doubled by fifty kills during first sync runs',
    unit: 'records',
    aim: '0',
    isOnRequest: true,
    run: () => withAccount(async (account) => [await wrongAfterKills(account, 50)]),
  },
]

const bookmarks = 10_000
const visits = 90_000
const pin = '271828'
const port = 8798
const serverProgram = fileURLToPath(new URL('../server/program/run_server.ts', import.meta.url))
const deviceProgram = fileURLToPath(new URL('sync_device.ts', import.meta.url))

interface Account {
  /** Signs a new browser in, and opens its vault. */
  device(fill?: (core: ReturnType<typeof testCore>) => void): Promise<string>
  restartServer(): Promise<void>
}

async function withAccount(measure: (account: Account) => Promise<number[]>): Promise<number[]> {
  const folder = mkdtempSync(join(tmpdir(), 'sync-bench-'))
  const folders = [folder]
  writeFileSync(join(folder, 'settings.json'), JSON.stringify({ address: `127.0.0.1:${port}` }))
  const db = openStorage(folder)
  const accounts = new Accounts(db)
  const { id: accountId } = accounts.add('ann@example.com')
  let server = await startServer(folder)
  try {
    return await measure({
      async device(fill) {
        const core = testCore()
        folders.push(core.folder)
        const service = `http://127.0.0.1:${port}`
        writeFileSync(join(core.folder, 'services.json'), JSON.stringify({ account: service }))
        await core.open()
        const key = randomBytes(32).toString('hex')
        accounts.beginSession(accountId, hashOfKey(key))
        const { sync, account } = core.core
        const { store } = account.session
        const sealedKey = await store.seal({ service, key })
        store.beginSession(
          { service, sealedKey },
          { accountId, primaryText: 'ann', email: 'ann@example.com', accountCode: 0, avatar: undefined },
        )
        if (await sync.vault.read()) await sync.vault.unlock(pin)
        else await sync.vault.setUp(String(accountId), pin)
        fill?.(core)
        core.core.close()
        return core.folder
      },
      async restartServer() {
        await kill(server)
        server = await startServer(folder)
      },
    })
  } finally {
    db.close()
    await kill(server)
    folders.forEach(removeFolder)
  }
}

async function startServer(folder: string): Promise<ChildProcess> {
  const server = spawn(process.execPath, [serverProgram, '--folder', folder])
  await new Promise((resolve) => server.stdout?.once('data', resolve))
  return server
}

async function kill(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return
  const ended = new Promise((resolve) => child.once('exit', resolve))
  child.kill('SIGKILL')
  await ended
}

/** As somebody has them after some years. */
function fill({ core }: ReturnType<typeof testCore>): void {
  const db = core.db()
  db.transaction(() => {
    const folders = Array.from(
      { length: 100 },
      (_, index) => insertNode(db, { title: `Folder ${index}`, parentId: null }).id,
    )
    for (let index = 0; index < bookmarks; index++) {
      const title = `Article ${index} about the ${index % 97} ways to tend a garden in ${index % 31} climates`
      const url = `https://site-${index % 700}.example/articles/${index}`
      insertNode(db, { title, url, parentId: folders[index % folders.length] ?? null })
    }
    const start = Date.now() - 300 * 24 * 3600_000
    for (let index = 0; index < visits; index++) {
      db.run(
        'INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)',
        `https://site-${index % 3000}.example/pages/${index % 41_000}`,
        `Page ${index % 41_000} of a site that is read every now and then`,
        start + index * 250_000,
      )
    }
  })
}

interface Run {
  readonly ms: number
  readonly waitMs: number
}

/** Until its end, unless it is killed before. */
async function run(folder: string, killAfterMs?: number): Promise<Run | undefined> {
  const child = spawn(process.execPath, [deviceProgram, folder], { stdio: ['ignore', 'pipe', 'inherit'] })
  const ended = new Promise((resolve) => child.once('close', resolve))
  let printed = ''
  child.stdout.on('data', (text) => {
    printed += text
  })
  await new Promise((resolve) => child.stdout.once('data', resolve))
  const begunAt = performance.now()
  if (killAfterMs !== undefined) await Promise.race([ended, pause(killAfterMs)]).then(() => kill(child))
  await ended
  const ms = performance.now() - begunAt
  const waits = /waits (.*)/.exec(printed)?.[1]
  if (waits === undefined) return undefined
  const sorted = (JSON.parse(waits) as number[]).sort((a, b) => a - b)
  return { ms, waitMs: sorted[Math.floor(sorted.length * 0.95)] ?? 0 }
}

async function wholeRun(folder: string): Promise<Run> {
  return (await run(folder)) ?? Promise.reject(new Error('the run has failed'))
}

async function firstRuns(account: Account) {
  const sent = await wholeRun(await account.device(fill))
  const read = await wholeRun(await account.device())
  return { sent, read }
}

async function runsWithoutChanges(account: Account): Promise<number[]> {
  const folder = await account.device(fill)
  await wholeRun(folder)
  const device = testCore(folder)
  await device.open()
  const figures = await repeat(10, async () => {
    const begunAt = performance.now()
    await device.core.sync.runs.run('Desk')
    return performance.now() - begunAt
  })
  device.core.close()
  return figures
}

/** Half of the kills while one device sends, half while another reads; each third one hits the server. */
async function wrongAfterKills(account: Account, count: number): Promise<number> {
  const first = await account.device(fill)
  const before = await contentOf(first)
  const second = await account.device()
  for (const folder of [first, second]) {
    for (let round = 0; round < count / 2; round++) {
      const afterMs = Math.random() * 250
      if (round % 3 > 0) await run(folder, afterMs)
      else await Promise.all([run(folder, 2000), pause(afterMs + 300).then(account.restartServer)])
    }
    await wholeRun(folder)
  }
  const wrong = await Promise.all(
    [first, second].map(async (folder) => differences(before, await contentOf(folder))),
  )
  return Math.max(...wrong)
}

type Content = ReadonlyMap<string, number>

/** How often each record is there. */
async function contentOf(folder: string): Promise<Content> {
  const device = testCore(folder)
  await device.open()
  const rows = device.core.db().all<{ record: string; count: number }>(
    `SELECT record, count(*) AS count FROM (
      SELECT json_array(node.title, node.url, folder.title) AS record
        FROM bookmark_node AS node LEFT JOIN bookmark_node AS folder ON folder.id = node.parent_id
      UNION ALL SELECT json_array(title, url, visited_at_ms) FROM visit
    ) GROUP BY record`,
  )
  device.core.close()
  return new Map(rows.map(({ record, count }) => [record, count]))
}

function differences(one: Content, other: Content): number {
  const all = [...new Set([...one.keys(), ...other.keys()])]
  return all.reduce((sum, record) => sum + Math.abs((one.get(record) ?? 0) - (other.get(record) ?? 0)), 0)
}
