import { spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import puppeteer from 'puppeteer-core'
import { windowOrigin } from '../host/chromium.ts'
import { type Bench, repeat } from './bench.ts'

export const project = fileURLToPath(new URL('..', import.meta.url))

export const startBenches: Bench[] = [
  {
    name: 'window usable after npm start',
    unit: 'ms',
    aim: 'under 1500',
    run() {
      const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
      return repeat(5, () => startTime(profile))
    },
  },
]

/** From the command a person types to a window that answers, by the window's own clock. */
export async function startTime(profile: string): Promise<number> {
  const port = await freePort()
  const began = Date.now()
  const args = ['start', '--', '--headless', '--profile', profile, '--debug-port', String(port)]
  const started = spawn('npm', args, { cwd: project, detached: true, stdio: 'ignore' })
  const ended = new Promise((resolve) => started.once('close', resolve))
  // The window keeps the time itself: whoever looks on would hold up its start.
  await new Promise((resolve) => setTimeout(resolve, 3000))
  const chromium = await connectWhenOpen(port)
  const target = await chromium.waitForTarget(
    (each) => each.url().startsWith(windowOrigin) && each.type() !== 'tab',
  )
  const window = await target.asPage()
  await window.waitForSelector('[data-startup="ready"]')
  const readyAt = (await window.evaluate(
    "performance.timeOrigin + performance.getEntriesByName('ready')[0].startTime",
  )) as number
  process.kill(-(started.pid as number))
  await ended
  return readyAt - began
}

export async function connectWhenOpen(port: number) {
  for (;;) {
    try {
      return await puppeteer.connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null })
    } catch {
      await new Promise((resolve) => setTimeout(resolve, 50))
    }
  }
}

export async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  await new Promise((resolve) => server.close(resolve))
  return port
}
