import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { testCore } from '../core/runtime/test_core.ts'
import * as calls from '../protocol/downloads.ts'
import { Handle } from '../protocol/wire/wire.ts'
import type { Bench } from './bench.ts'

const bytes = 2_000_000_000
const downloads = Handle.standing('BrowserDownloads')

export const downloadBenches: Bench[] = [
  {
    name: 'speed of a 2 GB download against curl',
    unit: '%',
    aim: 'over 25',
    run: async () => [(await curlSeconds()) / (await fetchLarge()).seconds].map((share) => share * 100),
  },
  {
    name: 'small core call during that download, 95th percentile',
    unit: 'ms',
    aim: 'under 5',
    run: async () => [(await fetchLarge()).callMs],
  },
  {
    name: 'memory that it takes',
    unit: 'MB',
    aim: 'under 50',
    run: async () => [(await fetchLarge()).megabytes],
  },
]

/** A process of its own, as a server would be. */
async function serveLarge(): Promise<{ url: string; close: () => void }> {
  const program = `
    const piece = Buffer.alloc(1 << 20)
    require('node:http').createServer(async (_, response) => {
      response.writeHead(200, { 'content-length': ${bytes} })
      for (let left = ${bytes}; left > 0; left -= piece.length)
        if (!response.write(left < piece.length ? piece.subarray(0, left) : piece))
          await new Promise((go) => response.once('drain', go))
      response.end()
    }).listen(0, '127.0.0.1', function () { console.log(this.address().port) })`
  const server = spawn(process.execPath, ['-e', program], { stdio: ['ignore', 'pipe', 'inherit'] })
  const [port] = (await once(server.stdout, 'data')) as [Buffer]
  return { url: `http://127.0.0.1:${String(port).trim()}/`, close: () => server.kill() }
}

async function curlSeconds(): Promise<number> {
  const { url, close } = await serveLarge()
  const file = join(testCore().folder, 'file')
  const beganAt = performance.now()
  spawnSync('curl', ['--silent', '--output', file, url])
  const seconds = (performance.now() - beganAt) / 1000
  close()
  rmSync(file)
  return seconds
}

async function fetchLarge() {
  const { url, close } = await serveLarge()
  const { open, call, core, folder } = testCore()
  await open()
  const files = join(folder, 'files')
  mkdirSync(files)
  const memory = process.memoryUsage.rss()
  let mostMemory = memory
  const beganAt = performance.now()
  const options = {
    trustedCertificates: [],
    headers: [],
    cookies: [],
    contentDisposition: undefined,
    textEncoding: undefined,
  }
  const request = {
    url,
    fileName: 'large',
    mimeType: undefined,
    expectedBytes: undefined,
    baseDownloadDir: files,
    options,
    contentSource: undefined,
  }
  const created = await call(calls.createDownload, { downloads, request })
  if (created.tag !== 'claimed') throw new Error('the download was refused')
  const taskId = created.field0.id
  const times: number[] = []
  for (let state = created.field0.state; state !== 'completed'; ) {
    // As a call that comes at any moment.
    await new Promise((resolve) => setTimeout(resolve, 5))
    const calledAt = performance.now()
    await new Promise((resolve) => setImmediate(resolve))
    state = (await call(calls.getDownload, { downloads, taskId })).state
    times.push(performance.now() - calledAt)
    mostMemory = Math.max(mostMemory, process.memoryUsage.rss())
    if (state === 'failed') throw new Error('the download has failed')
  }
  const seconds = (performance.now() - beganAt) / 1000
  close()
  core.close()
  rmSync(folder, { recursive: true })
  return {
    seconds,
    callMs: times.sort((one, other) => one - other)[Math.floor(times.length * 0.95)] ?? 0,
    megabytes: (mostMemory - memory) / 1_000_000,
  }
}
