import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import type { Database } from '../../core/runtime/database.ts'
import { type Account, Accounts } from '../account/accounts.ts'
import { halfKeyFile } from '../sync/half_seal.ts'
import { Vaults } from '../sync/vaults.ts'
import { startServer } from './server.ts'
import { openFolder, readSettings } from './settings.ts'
import { backUp, openStorage, restore } from './storage.ts'

const usage = `npm run server [-- options]                      starts it
npm run server -- [options] accounts             lists who has an account
npm run server -- [options] remove ACCOUNT       removes an account with everything that belongs to it
npm run server -- [options] clear-sync ACCOUNT   removes its sync PIN and all that it has synced; its devices keep what they have
npm run server -- [options] backup FILE          writes a copy of everything; the server may go on
npm run server -- [options] restore FILE         puts such a copy in the place of everything

  --folder DIR     where the server keeps everything (default: the system's place for application data)`

const commands: Readonly<Record<string, (folder: string, argument: string) => string>> = {
  accounts: (folder) =>
    withStorage(folder, (db) => new Accounts(db).all().map(describe).join('\n') || 'Nobody yet.'),
  remove: (folder, name) =>
    withStorage(folder, (db) => {
      new Accounts(db).remove(find(db, name))
      return `The account ${name} is removed.`
    }),
  'clear-sync': (folder, name) =>
    withStorage(folder, (db) => {
      new Vaults(db, folder).remove(find(db, name).id)
      return `Nothing of ${name} is in the cloud any more. The next device that syncs sets a new PIN.`
    }),
  backup(folder, file) {
    backUp(folder, file)
    const halfKey = join(folder, halfKeyFile)
    const alsoKeep = existsSync(halfKey)
      ? `\nWithout ${halfKey} no sync PIN opens anything: keep a copy of it elsewhere.`
      : ''
    return `${file} is written. Whoever has it can try out passwords: keep it safe.${alsoKeep}`
  },
  restore(folder, file) {
    restore(folder, file)
    return `Everything is as in ${file}.${warnOfLostPins(folder)}`
  },
}

function describe({ id, email, createdAt, sessions }: ReturnType<Accounts['all']>[number]): string {
  const since = new Date(createdAt).toISOString().slice(0, 10)
  return `${id}  ${email ?? 'no address'}  since ${since}  signed in: ${sessions}`
}

function find(db: Database, name: string): Account {
  const all = new Accounts(db).all()
  const account = all.find(({ id, email }) => name.toLowerCase() === email || name === String(id))
  if (!account) throw new Error(`Nobody has the account ${name}.`)
  return account
}

function warnOfLostPins(folder: string): string {
  const lost = withStorage(folder, (db) => new Vaults(db, folder).lostCount())
  if (lost === 0) return ''
  return `
${lost === 1 ? 'One account has a sync PIN that opens' : `${lost} accounts have sync PINs that open`} nothing: ${halfKeyFile} as it was then is missing in ${folder}.
Put it back, or let them begin anew with clear-sync.`
}

function withStorage<T>(folder: string, work: (db: Database) => T): T {
  const db = openStorage(folder)
  try {
    return work(db)
  } finally {
    db.emptyLog()
    db.close()
  }
}

async function start(folder: string): Promise<void> {
  const settings = readSettings(folder)
  const { address, close } = await startServer(folder, settings, { print: console.log })
  console.log(
    `The server runs at ${address}. Its settings and data are in ${folder}.${warnOfLostPins(folder)}`,
  )
  if (settings.mail.server === '') console.log('It sends no mail: codes are shown here.')
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void close())
}

// Nobody else on this machine may read what it writes.
process.umask(0o077)
try {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: { folder: { type: 'string' } },
  })
  const [name, argument] = positionals
  const folder = openFolder(values.folder)
  if (name === undefined) await start(folder)
  else {
    const command = Object.hasOwn(commands, name) ? commands[name] : undefined
    if (!command || (name !== 'accounts' && !argument)) throw new Error('What should the server do?')
    console.log(command(folder, argument ?? ''))
  }
} catch (error) {
  console.error(`${(error as Error).message}\n\n${usage}`)
  process.exitCode = 1
}
