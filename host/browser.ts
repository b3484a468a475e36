import { once } from 'node:events'
import { type AddressInfo, createServer, type Server } from 'node:net'
import { fileURLToPath } from 'node:url'
import type { Browser as Chromium, Page } from 'puppeteer-core'
import type { Channels } from './channels.ts'
import { startChromium, withUnicode } from './chromium.ts'
import type { CoreThread } from './core_thread.ts'
import { IncomingRequests } from './incoming_requests.ts'
import { keepInstalledWindowNew } from './installed_window.ts'
import { outliveLeftChromium, refuseOpenElsewhere } from './left_chromium.ts'
import type { Options } from './options.ts'
import type { PrivateContents } from './private_contents.ts'
import { checkStorage, explainStorageError, openProfile, type Profile } from './profile.ts'
import { claimProfile } from './single_instance.ts'
import { StartError } from './start_error.ts'
import { chosenLanguage } from './system_languages.ts'

export const windowFolder = fileURLToPath(new URL('../.build/window', import.meta.url))

/** Lost: an extension has ended the window, or the engine has crashed, and the person wants it back. */
export type BrowserEnd = 'closed' | 'lost'

export interface Browser {
  readonly profile: Profile
  readonly chromium: Chromium
  /** Chromium's main process. */
  readonly processId: number
  readonly window: Page
  /** Loads the window anew. The engine alone can't. */
  reload(): Promise<void>
  readonly core: CoreThread
  readonly channels: Channels
  readonly contents: PrivateContents
  /** Where the window's files are served on this machine. */
  readonly assetPort: number
  /** Of the feedback service on this machine. */
  readonly feedbackPort: number
  /** Puts a failure that nobody expected into the log. */
  report(error: unknown): void
  /** Resolves when everything has ended, whoever closed it. */
  readonly closed: Promise<BrowserEnd>
  close(): Promise<void>
}

/**
 * Opens the browser, or hands the addresses to the one that already has this profile. Chromium takes longest to start,
 * so only what it needs is loaded before it. Meanwhile `prepareWindow` brings the window's files up to date, and answers
 * whether they are new.
 */
export async function openBrowser(
  options: Options,
  folder = windowFolder,
  prepareWindow?: () => Promise<boolean>,
): Promise<Browser | undefined> {
  const environment = withUnicode(process.env)
  const profile = openProfile(options.profile)
  const incoming = new IncomingRequests(options)
  let claim: Server | undefined
  try {
    refuseOpenElsewhere(profile.engine)
    claim = await claimProfile(profile.folder, options, incoming.add, options.tellOfInAppView)
    if (!claim) return undefined
    checkStorage(profile)
    const [port, site, feedback] = await Promise.all([openPort(0), openPort(0), openPort(0)])
    const [assetPort = 0, sitePort = 0] = [port, site].map((each) => (each.address() as AddressInfo).port)
    const { headless, debugPort } = options
    // Whether the engine leaves the buttons there has been seen on Linux only.
    const hasOwnFrame = options.hasOwnFrame ?? (process.platform === 'linux' && !headless)
    // Chromium would go on without it, and whoever attaches would meet another program.
    if (debugPort) (await openPort(debugPort)).close()
    await outliveLeftChromium(profile.engine)
    await keepInstalledWindowNew(profile.engine, folder)
    const engine = startChromium({
      profileFolder: profile.engine,
      environment: await environment,
      language: chosenLanguage(profile.support),
      assetPort,
      sitePort,
      headless,
      debugPort,
      hasOwnFrame,
    })
    const { startCore } = await import('./start_core.ts')
    const core = startCore(profile, feedback, options.profile !== undefined)
    const isWindowNew = await prepareWindow?.()
    const { runBrowser } = await import('./running_browser.ts')
    const started = { options, profile, folder, claim, incoming, port, site, feedback, engine, core }
    return await runBrowser({ ...started, isWindowNew })
  } catch (error) {
    if (claim) await (await import('./telemetry/failed_start.ts')).tellOfFailedStart(profile, folder, error)
    claim?.close()
    throw explainStorageError(error, profile)
  }
}

async function openPort(port: number): Promise<Server> {
  const server = createServer().listen(port, '127.0.0.1')
  await once(server, 'listening').catch((error: Error) => {
    throw new StartError(`The port can't be opened: ${error.message}`)
  })
  return server
}
