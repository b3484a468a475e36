import { readFile } from 'node:fs/promises'
import type { Socket } from 'node:net'

/**
 * Whether a connection on this machine comes from a program of the same person: every user of the machine reaches our
 * ports. False where the system doesn't tell.
 */
export async function isOfSameUser({
  remoteAddress,
  remotePort = 0,
  localPort = 0,
}: Socket): Promise<boolean> {
  if (process.platform !== 'linux' || remoteAddress !== '127.0.0.1') return false
  const ends = `${asInTable(remotePort)} ${asInTable(localPort)}`
  const table = await readFile('/proc/net/tcp', 'utf8').catch(() => '')
  const line = table.split('\n').find((each) => each.includes(ends))
  return line !== undefined && Number(line.trim().split(/\s+/)[userColumn]) === process.getuid?.()
}

const userColumn = 7

function asInTable(port: number): string {
  return `0100007F:${port.toString(16).toUpperCase().padStart(4, '0')}`
}
