import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { StartError } from './start_error.ts'

/** Answers false when the browser is about to end. */
type TakeUrls = (urls: string[]) => boolean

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
  for (let attempt = 0; attempt < 5; attempt++) {
    const server = await listen(path, takeUrls)
    if (server) return server
    let answer = await handOver(path, urls)
    while (answer === 'ending') {
      await new Promise((resolve) => setTimeout(resolve, 50))
      answer = await handOver(path, urls)
    }
    if (answer === 'taken') return undefined
    // Nobody answers: the browser that left this socket was killed.
    if (process.platform !== 'win32') rmSync(path, { force: true })
  }
  throw new StartError(`The profile ${folder} is in use by a browser that does not answer.`)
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
    socket.on('data', (part) => {
      text += part
      if (!text.endsWith('\n')) return
      socket.end(takeUrls(readUrls(text)) ? 'taken' : 'ending')
    })
  })
  server.listen(path)
  try {
    await once(server, 'listening')
    return server
  } catch {
    return undefined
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

/** None when nobody answers. */
async function handOver(path: string, urls: readonly string[]): Promise<string | undefined> {
  const socket = connect(path).setEncoding('utf8')
  try {
    await once(socket, 'connect')
    socket.write(`${JSON.stringify(urls)}\n`)
    const [answer] = await once(socket, 'data')
    return answer
  } catch {
    return undefined
  } finally {
    socket.destroy()
  }
}
