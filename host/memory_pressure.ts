import { execFile } from 'node:child_process'
import { freemem, totalmem } from 'node:os'
import { promisify } from 'node:util'
import { memoryPressure } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'

const intervalMs = 5000

export function memoryPressureOf(freeShare: number): 'moderate' | 'critical' | undefined {
  if (freeShare < 0.07) return 'critical'
  return freeShare < 0.15 ? 'moderate' : undefined
}

/** Tells the window while the machine is short of memory, so that pages behind others make room. */
export function watchMemoryPressure(channels: Channels): () => void {
  const timer = setInterval(async () => {
    const pressure = memoryPressureOf(await freeMemoryShare())
    if (pressure) channels.call(memoryPressure.onMemoryPressure, pressure)
  }, intervalMs)
  return () => clearInterval(timer)
}

/** What programs can still have, from 0 to 1. */
async function freeMemoryShare(): Promise<number> {
  if (process.platform !== 'darwin') return freemem() / totalmem()
  // There, free memory leaves out what caches would give back at once: next to nothing is ever free.
  const level = await promisify(execFile)('/usr/sbin/sysctl', ['-n', 'kern.memorystatus_level']).catch(
    () => undefined,
  )
  return level ? Number(level.stdout) / 100 : 1
}
