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
  if (browser) browser.send('reload')
  else start()
})

let waiting: NodeJS.Timeout | undefined
for (const folder of ['host', 'engine', 'core', 'protocol']) {
  watch(`${project}/${folder}`, { recursive: true }, () => {
    clearTimeout(waiting)
    waiting = setTimeout(restart, 100)
  })
}

function start(): void {
  browser = spawn(process.execPath, [`${project}/host/main.ts`, ...process.argv.slice(2)], {
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
  })
  browser.once('exit', (code) => process.exit(code ?? 0))
}

function restart(): void {
  if (!browser) return
  browser.removeAllListeners('exit')
  browser.once('exit', start)
  browser.kill()
}
