import { once } from 'node:events'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { StartError } from './start_error.ts'
import { inTime } from './time_limit.ts'

/** `ending`: ask again, the profile will be free. `silent`: its window does not answer. */
export type HandOverAnswer = 'taken' | 'ending' | 'silent'

type TakeUrls = (urls: string[]) => Promise<HandOverAnswer>

/** Longer than a browser may take to find out that its window does not answer. */
const answerWithinMs = 3500
/** A browser that can't end by itself is ended within that time. */
const endWithinMs = 20_000

/** Where the number of the process stands that has the profile: a person can't guess which one to end. */
const processFile = 'running.pid'

/**
 * One browser a profile. Answers the server of this one, which reports the addresses that later starts hand over,
 * or nothing when another browser had the profile and has taken these addresses.
 */
export async function claimProfile(
  folder: string,
  urls: readonly string[],
  takeUrls: TakeUrls,
): Promise<Server | undefined> {
  const path = await socketPath(folder)
  const patience = Date.now() + endWithinMs
  while (Date.now() < patience) {
    const server = await listen(path, takeUrls)
    if (server) {
      writeFileSync(join(folder, processFile), String(process.pid), { mode: 0o600 })
      return server
    }
    const answer = await handOver(path, urls)
    if (answer === 'taken') return undefined
    if (answer === 'silent') break
    // Nobody listens: the browser that left this socket was killed.
    if (answer === undefined && process.platform !== 'win32') rmSync(path, { force: true })
    else await new Promise((resolve) => setTimeout(resolve, 50))
  }
  const processId = readFileSync(join(folder, processFile), 'utf8')
  throw new StartError(
    `The profile ${folder} is open in a browser that does not answer. End its process ${processId} and start again.`,
  )
}

async function socketPath(folder: string): Promise<string> {
  const inside = join(folder, 'running.sock')
  // Longer paths than this are cut off by the system, and two profiles could meet in one socket.
  if (process.platform !== 'win32' && Buffer.byteLength(inside) < 100) return inside
  const { hash } = await import('node:crypto')
  const name = `vexlan-${hash('sha256', folder).slice(0, 32)}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`)
}

async function listen(path: string, takeUrls: TakeUrls): Promise<Server | undefined> {
  const server = createServer((socket) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('error', () => {})
    socket.on('data', async (part) => {
      text += part
      if (text.endsWith('\n')) socket.end(await takeUrls(readUrls(text)))
    })
  })
  server.listen(path)
  try {
    await once(server, 'listening')
    return server
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return undefined
    throw error
  }
}

function readUrls(text: string): string[] {
  try {
    const urls: unknown = JSON.parse(text)
    return Array.isArray(urls) ? urls.filter((url) => typeof url === 'string') : []
  } catch {
    return []
  }
}

/** None when nobody listens there. */
async function handOver(path: string, urls: readonly string[]): Promise<HandOverAnswer | undefined> {
  const socket = connect(path).setEncoding('utf8')
  try {
    await once(socket, 'connect')
    socket.write(`${JSON.stringify(urls)}\n`)
    // A browser that ends meanwhile closes it without a word.
    const answer = await inTime(answerWithinMs, socket.toArray())
    return answer ? answer[0] : 'silent'
  } catch (error) {
    // So many starts have waited for an answer that no more may wait.
    return (error as NodeJS.ErrnoException).code === 'EAGAIN' ? 'silent' : undefined
  } finally {
    socket.destroy()
  }
}
