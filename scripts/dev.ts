import { type ChildProcess, spawn } from 'node:child_process'
import { watch } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { watchWindow } from './build.ts'
import { installChromium } from './install_chromium.ts'

/**
 * The browser with every change in it: a change of the window loads the window anew, one of the host, the engine or
 * the core starts everything again.
 */
const project = fileURLToPath(new URL('..', import.meta.url))
let browser: ChildProcess | undefined

installChromium()
await watchWindow(() => {
  if (!browser || hasEnded(browser)) start()
  else if (browser.connected) browser.send('reload')
})

let waiting: NodeJS.Timeout | undefined
for (const folder of ['host', 'engine', 'core', 'network', 'protocol', 'server', 'threads']) {
  watch(`${project}/${folder}`, { recursive: true }, () => {
    clearTimeout(waiting)
    waiting = setTimeout(restart, 100)
  })
}

function start(): void {
  browser = spawn(process.execPath, [`${project}/host/main.ts`, ...process.argv.slice(2)], {
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    env: { ...process.env, VEXLAN_PRINTS_FAULTS: 'yes' },
  })
  // One that fails waits for the change that mends it.
  browser.once('exit', (code) => code === 0 && process.exit())
}

function restart(): void {
  if (!browser) return
  browser.removeAllListeners('exit')
  if (hasEnded(browser)) start()
  else browser.once('exit', start).kill()
}

function hasEnded({ exitCode, signalCode }: ChildProcess): boolean {
  return exitCode !== null || signalCode !== null
}
