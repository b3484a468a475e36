import { readFile } from 'node:fs/promises'
import { describeSystem } from '../device.ts'
import type { AppRelease } from '../release.ts'

type Facts = Readonly<Record<string, unknown>>

const startedAt = new Date()
let system: ReturnType<typeof describeSystem> | undefined

/** How things stand with the machine and the program. `fromWindow` says what the person had before them. */
export async function circumstances(
  { appVersion, buildNumber }: AppRelease,
  fromWindow: Facts = {},
): Promise<Readonly<Record<string, Facts>>> {
  system ??= describeSystem()
  const [{ os, device }, memory] = await Promise.all([system, systemMemory()])
  return {
    os,
    device,
    runtime: { name: 'node', version: process.versions.node },
    app: {
      app_identifier: 'net.vexlan.browser',
      app_version: appVersion,
      app_build: buildNumber,
      build_type: 'release',
    },
    system_memory: memory,
    process: {
      pid: process.pid,
      run_id: `${process.pid}-${startedAt.getTime() * 1000}`,
      observed_at: new Date().toISOString(),
      observer_started_at: startedAt.toISOString(),
      observer_uptime_ms: Date.now() - startedAt.getTime(),
      rss_bytes: process.memoryUsage.rss(),
      ...fromWindow,
    },
  }
}

async function systemMemory(): Promise<Facts> {
  const names = { MemTotal: 'total_bytes', MemFree: 'free_bytes', MemAvailable: 'available_bytes' } as const
  const text = await readFile('/proc/meminfo', 'utf8').catch(() => '')
  const found = [...text.matchAll(/^(MemTotal|MemFree|MemAvailable):\s+(\d+)\s+kB$/gm)]
  if (found.length === 0) return { collection_status: 'unavailable' }
  return Object.fromEntries(
    found.map(([, name, size]) => [names[name as keyof typeof names], Number(size) * 1024]),
  )
}
