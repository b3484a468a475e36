import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { type AccountOptions, answerAccounts } from '../account/account.ts'
import { mailCodes, showCodes } from '../account/deliver_code.ts'
import { answerSync } from '../sync/sync.ts'
import type { Caller } from './callers.ts'
import { isThisMachine, listeningPlace, type Settings, settingsFile } from './settings.ts'
import { openStorage } from './storage.ts'

export interface RunningServer {
  readonly address: string
  close(): Promise<void>
}

/** Everything that one person's devices share, in one folder. `print` reaches only whoever runs it. */
export async function startServer(
  folder: string,
  settings: Settings,
  { print, providers }: { print: (line: string) => void } & Pick<AccountOptions, 'providers'>,
): Promise<RunningServer> {
  const db = openStorage(folder)
  const sendsMail = settings.mail.server !== ''
  const accounts = answerAccounts(db, {
    post: sendsMail ? await mailCodes(settings.mail) : showCodes(print),
    showsCodesInTerminal: !sendsMail,
    mayRegister: registrationRule(settings),
    ...(providers && { providers }),
  })
  const sync = answerSync(db, { folder, limitBytes: settings.megabytesEach * 1_000_000 })
  const server = createServer((request, response) => {
    const service = request.url?.startsWith('/sync/') ? sync : accounts.service
    void service.reply(request, response, settings.proxy)
  })
  // What a device sends may be large, and its line slow.
  server.requestTimeout = 3600_000
  // There, the next question of a device arrives long after the last answer has left.
  server.keepAliveTimeout = 30_000
  const close = async () => {
    accounts.close()
    server.closeAllConnections()
    await new Promise((resolve) => server.close(resolve))
    db.close()
  }
  try {
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject).listen(listeningPlace(settings), resolve)
    })
  } catch (error) {
    await close()
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    throw new Error(
      `Something runs at ${settings.address} already. If it isn't this server, give it another "address" in ${join(folder, settingsFile)}.`,
      { cause: error },
    )
  }
  if (!isOpenHere(settings) && namedIn(settings).size === 0)
    print(
      `Nobody can register yet. Name who may have an account under "accounts" in ${join(folder, settingsFile)}, and start again.`,
    )
  const { address, port, family } = server.address() as AddressInfo
  return { address: `http://${family === 'IPv6' ? `[${address}]` : address}:${port}`, close }
}

/** Those whom the settings name. While they name nobody: on this machine alone anybody. */
function registrationRule(settings: Settings): AccountOptions['mayRegister'] {
  const named = namedIn(settings)
  return (email: string, caller: Caller) =>
    (named.size === 0 && isOpenHere(settings) && caller.isHere) ||
    named.has(email) ||
    named.has(email.split('@')[1] ?? '')
}

const namedIn = ({ accounts }: Settings) =>
  new Set(accounts.map((name) => name.trim().toLowerCase().replace(/^@/, '')))

const isOpenHere = (settings: Settings) =>
  isThisMachine(listeningPlace(settings).host) && settings.proxy === ''
