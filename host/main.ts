import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { InAppViewReport } from '../protocol/in_app_view.ts'
import { openBrowser, windowFolder } from './browser.ts'
import { readOptions } from './options.ts'
import { openProfile } from './profile.ts'
import { StartError } from './start_error.ts'

export { StartError }

/** A browser that is lost again sooner than this is lost by what runs in it. */
const soonMs = 60_000
/** Then it isn't the extensions, and nothing here can help. */
const lossesAllowed = 2

/** The browser from the command line. `prepareWindow` runs while Chromium starts. */
export async function run(prepareWindow?: () => Promise<boolean>): Promise<void> {
  try {
    const options = readOptions(process.argv.slice(2))
    const isForProgram = options.inAppView !== undefined
    const hasDisplay = process.platform !== 'linux' || !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
    if (!hasDisplay && !options.headless && !isForProgram)
      console.log('There is no display: the window runs headless.')
    const headless = options.headless || !hasDisplay
    const endStart = async (error: unknown) => {
      const { tellOfFailedStart } = await import('./telemetry/failed_start.ts')
      await tellOfFailedStart(openProfile(options.profile), windowFolder, error)
      console.error(error)
      process.exit(1)
    }
    process.once('uncaughtException', endStart)
    const wanted = { ...options, headless, tellOfInAppView }
    const opened = await openBrowser(wanted, undefined, prepareWindow)
    if (!opened) {
      if (!isForProgram) console.log('The browser is already open with this profile and takes the addresses.')
      process.exit(0)
    }
    let browser = opened
    if (process.env.VEXLAN_PRINTS_FAULTS) {
      const { folder, support } = browser.profile
      console.log(`The browser is ready. Its profile: ${folder}, its log: ${join(support, 'logs')}`)
    }
    void viewEnded.promise.then(() => browser.close())
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
      process.on(signal, () => void browser.close())
    // What goes wrong with one page must not end all of them.
    process.off('uncaughtException', endStart).on('uncaughtException', (error) => browser.report(error))
    // Sent by `npm run dev` when the window's program has changed.
    process.on('message', (message) => message === 'reload' && void browser.reload())
    process.on('disconnect', () => void browser.close())
    if (options.screenshot !== undefined) {
      const { takePicture } = await import('./picture.ts')
      const picture = await takePicture(browser.window)
      await browser.close()
      await writePicture(options.screenshot, picture)
    }
    let openedAtMs = performance.now()
    let losses = 0
    while ((await browser.closed) === 'lost') {
      losses = performance.now() - openedAtMs < soonMs ? losses + 1 : 1
      if (losses > lossesAllowed) break
      const again = await openBrowser({ ...wanted, urls: [], withoutExtensions: losses > 1 })
      if (!again) break
      browser = again
      openedAtMs = performance.now()
    }
    process.exit(0)
  } catch (error) {
    console.error(error instanceof StartError ? error.message : error)
    process.exit(1)
  }
}

const viewEnded = Promise.withResolvers<void>()
let isKept = false

/** For the program that has asked for the view: one line each. The browser ends with it, unless somebody goes on there. */
function tellOfInAppView(report: InAppViewReport): void {
  console.log(JSON.stringify(report))
  isKept ||= report.method === 'openBrowser'
  if (report.method === 'close' && !isKept) viewEnded.resolve()
}

async function writePicture(path: string, picture: Uint8Array): Promise<void> {
  try {
    await writeFile(path, picture)
  } catch (error) {
    throw new StartError(`The picture can't be written: ${(error as Error).message}`)
  }
}

if (import.meta.main) await run()
