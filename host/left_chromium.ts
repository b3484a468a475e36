import { spawn, spawnSync } from 'node:child_process'
import { readFileSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'

/** How long a Chromium whose host has gone may take to put its profile in order. */
const patienceSeconds = 4

/**
 * Chromium ends when its host does, however that happens; but not one that is just opening a window. So a process that
 * only waits for the host's end looks after it. Answers how to send it away.
 */
export function watchOverChromium(processId: number): () => void {
  if (process.platform === 'win32') return () => {}
  const script = `read _; sleep ${patienceSeconds}; kill -s KILL -- -${processId}`
  const watcher = spawn('/bin/sh', ['-c', script], { stdio: ['pipe', 'ignore', 'ignore'], detached: true })
  watcher.on('error', () => {})
  return () => watcher.kill()
}

/**
 * A new Chromium that meets one whose host has just gone would hand itself over to it and end, and the old one would
 * stay. To be called by whoever has claimed the profile.
 */
export async function outliveLeftChromium(profileFolder: string): Promise<void> {
  const processId = readHolder(profileFolder)
  const isLeft = () => processId !== undefined && commandOf(processId).includes(profileFolder)
  const end = Date.now() + patienceSeconds * 1000
  while (isLeft()) {
    if (Date.now() > end) process.kill(processId as number, 'SIGKILL')
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
}

/** Chromium marks the profile that it uses with a link to "machine-process"; Windows does it another way. */
function readHolder(profileFolder: string): number | undefined {
  try {
    return Number(readlinkSync(join(profileFolder, 'SingletonLock')).split('-').at(-1))
  } catch {
    return undefined
  }
}

/** Empty when there is no such process. */
function commandOf(processId: number): string {
  if (process.platform !== 'linux') {
    return spawnSync('ps', ['-ww', '-o', 'args=', '-p', String(processId)], { encoding: 'utf8' }).stdout ?? ''
  }
  try {
    return readFileSync(`/proc/${processId}/cmdline`, 'utf8')
  } catch {
    return ''
  }
}
