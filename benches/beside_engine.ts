import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findChromium } from '../host/find_chromium.ts'
import { type Bench, removeFolder } from './bench.ts'
import { Screen } from './screen.ts'
import { project } from './start.ts'

/** The moments that people count, in turns with the same engine as it comes: both meet the same machine. */
export const besideEngineBenches: Bench[] = [
  {
    name: 'first page after a start, beside plain Chromium',
    unit: '%',
    aim: 'under 200',
    run: firstPages,
  },
  {
    name: 'a new tab until the screen rests, beside plain Chromium',
    unit: '%',
    aim: 'about 100',
    run: newTabs,
  },
]

type Open = (profile: string, ...more: readonly string[]) => ChildProcess

const openOurs: Open = (profile, ...more) =>
  spawn(process.execPath, ['scripts/start.mjs', 'scripts/start.ts', '--profile', profile, ...more], {
    cwd: project,
    stdio: 'ignore',
  })
const openPlain: Open = (profile, ...more) =>
  spawn(findChromium() as string, ['--no-sandbox', '--no-first-run', `--user-data-dir=${profile}`, ...more], {
    stdio: 'ignore',
  })

/** Each of several runs, in percent of what plain Chromium takes. */
async function besidePlain(
  runs: number,
  measure: (open: Open, profile: string) => Promise<number>,
): Promise<number[]> {
  const profiles = [0, 1].map(() => mkdtempSync(join(tmpdir(), 'vexlan-bench-')))
  const [ours = '', plain = ''] = profiles
  const figures: number[] = []
  for (let run = 0; run <= runs; run++)
    figures.push(((await measure(openOurs, ours)) / (await measure(openPlain, plain))) * 100)
  profiles.forEach(removeFolder)
  // The first time, both make their profile.
  return figures.slice(1)
}

/** From the command until the page has painted something, by the page's own word. */
async function firstPages(): Promise<number[]> {
  let tell: (paintedAt: number) => void = () => {}
  const html = `<!doctype html><title>A page</title>${'<p>Some text</p>'.repeat(200)}<script>
    new PerformanceObserver((list) => {
      const painted = list.getEntriesByName('first-contentful-paint')[0]
      if (painted) fetch('/painted?' + (performance.timeOrigin + painted.startTime))
    }).observe({ type: 'paint', buffered: true })</script>`
  const server = createServer(({ url = '' }, response) => {
    const [path, at] = url.split('?')
    if (path === '/painted') tell(Number(at))
    response.setHeader('content-type', 'text/html').end(path === '/' ? html : '')
  })
  await new Promise<void>((resolve) => server.listen(0, resolve))
  const url = `http://site.localhost:${(server.address() as AddressInfo).port}/`
  const screen = await showOnScreen()
  const figures = await besidePlain(7, async (open, profile) => {
    const painted = new Promise<number>((resolve) => {
      tell = resolve
    })
    const began = Date.now()
    const running = open(profile, url)
    const time = (await painted) - began
    await end(running)
    return time
  })
  screen.close()
  server.close()
  return figures
}

async function newTabs(): Promise<number[]> {
  const screen = await showOnScreen()
  const figures = await besidePlain(3, async (open, profile) => {
    const running = open(profile, ...(open === openPlain ? ['--window-size=1280,800'] : []))
    await pause(6000)
    const times: number[] = []
    for (let tab = 0; tab < 6; tab++) {
      times.push((await screen.changesAfter('ctrl+t')).lastMs)
      await pause(500)
    }
    await end(running)
    return times.toSorted((a, b) => a - b)[3] as number
  })
  screen.close()
  return figures
}

/** As people see it. What is opened until it closes stands there. */
async function showOnScreen(): Promise<Screen> {
  const screen = await Screen.start()
  process.env.DISPLAY = screen.name
  return screen
}

async function end(running: ChildProcess): Promise<void> {
  // What follows the first page belongs to the start too, and must not meet its end.
  await pause(2000)
  const ended = new Promise((resolve) => running.once('close', resolve))
  running.kill()
  await ended
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
