import { spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { type Bench, removeFolder, serveHtml } from './bench.ts'
import { connectWhenOpen, freePort, project } from './start.ts'

export const killBenches: Bench[] = [
  {
    name: 'typed text missing after a kill',
    unit: 'ms',
    aim: 'under 1000, each time',
    run: () => missingAfterKills(5),
  },
]

/** How long before each kill the first letter was typed that the next start does not bring back. */
async function missingAfterKills(count: number): Promise<number[]> {
  const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
  const site = await serveHtml('<textarea></textarea>')
  const missing: number[] = []
  let typedAtMs: number[] = []
  let killedAtMs = 0
  for (let start = 0; start <= count; start++) {
    const port = await freePort()
    const args = ['host/main.ts', '--headless', '--profile', profile, '--debug-port', String(port)]
    const host = spawn(process.execPath, start === 0 ? [...args, site.url] : args, { cwd: project })
    const ended = new Promise((resolve) => host.once('exit', resolve))
    const chromium = await connectWhenOpen(port)
    const page = await (await chromium.waitForTarget((target) => target.url() === site.url)).asPage()
    await page.waitForSelector('textarea')
    // The last letters may come a moment after the page, or not at all.
    await pause(2000)
    const kept = await page.$eval('textarea', ({ value }) => value.length)
    if (start > 0) missing.push(Math.max(killedAtMs - (typedAtMs[kept] ?? killedAtMs), 0))
    typedAtMs = typedAtMs.slice(0, kept)
    await page.click('textarea')
    await page.keyboard.press('End')
    const restsAtMs = Date.now() + Math.random() * 3000
    while (Date.now() < restsAtMs) {
      await page.keyboard.type('a')
      typedAtMs.push(Date.now())
      await pause(Math.random() * 200)
    }
    killedAtMs = Date.now()
    host.kill('SIGKILL')
    await ended
    await chromium.disconnect()
  }
  site.close()
  // Chromium ends by itself when its host has gone.
  await pause(2000)
  removeFolder(profile)
  return missing
}
