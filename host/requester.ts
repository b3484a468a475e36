import { readFile } from 'node:fs/promises'
import type { Socket } from 'node:net'

/** Unknown where the system doesn't tell. */
type Requester = 'sameUser' | 'otherUser' | 'unknown'

const known = new WeakMap<Socket, Promise<Requester>>()

/** Who a connection on this machine comes from: every user of the machine reaches our ports. */
export function requesterOf(socket: Socket): Promise<Requester> {
  const answer = known.get(socket) ?? lookUp(socket)
  known.set(socket, answer)
  return answer
}

async function lookUp({ remoteAddress, remotePort = 0, localPort = 0 }: Socket): Promise<Requester> {
  if (process.platform !== 'linux' || remoteAddress !== '127.0.0.1') return 'unknown'
  const ends = `${asInTable(remotePort)} ${asInTable(localPort)}`
  const table = await readFile('/proc/net/tcp', 'utf8').catch(() => '')
  const line = table.split('\n').find((each) => each.includes(ends))
  if (line === undefined) return 'unknown'
  return Number(line.trim().split(/\s+/)[userColumn]) === process.getuid?.() ? 'sameUser' : 'otherUser'
}

const userColumn = 7

function asInTable(port: number): string {
  return `0100007F:${port.toString(16).toUpperCase().padStart(4, '0')}`
}
