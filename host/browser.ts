import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Browser as Chromium, Page } from 'puppeteer-core'
import { AssetServer } from './asset_server.ts'
import { Channels } from './channels.ts'
import { launchChromium, openWindow, type RunningChromium, sizeWindow } from './chromium.ts'
import { CoreThread } from './core_thread.ts'
import { serveDeviceIdentity } from './device_identity.ts'
import { serveExternalPrograms } from './external_programs.ts'
import { firstDocument } from './first_document.ts'
import { IncomingUrls } from './incoming_urls.ts'
import { LogFiles, serveLogFiles } from './log_files.ts'
import { watchMemoryPressure } from './memory_pressure.ts'
import type { Options } from './options.ts'
import { servePageHttp } from './page_http.ts'
import { openProfile, type Profile } from './profile.ts'
import { claimProfile } from './single_instance.ts'
import { SupportFiles, serveSupportFiles } from './support_files.ts'
import { serveSystemUi } from './system_ui.ts'
import { WindowLink } from './window_link.ts'

const projectFolder = fileURLToPath(new URL('..', import.meta.url))
export const windowFolder = join(projectFolder, '.build', 'window')

/** The local user; an account is something else. */
const localUser = '00000000-0000-0000-0000-000000000001'

export interface Browser {
  readonly profile: Profile
  readonly chromium: Chromium
  /** Chromium's main process. */
  readonly processId: number
  readonly window: Page
  readonly core: CoreThread
  readonly channels: Channels
  /** Where the window's files are served on this machine. */
  readonly assetPort: number
  /** Resolves when everything has ended, whoever closed it. */
  readonly closed: Promise<void>
  close(): Promise<void>
}

/** Opens the browser, or hands the addresses to the one that already has this profile. */
export async function openBrowser(options: Options, folder = windowFolder): Promise<Browser | undefined> {
  const profile = openProfile(options.profile)
  const { version } = JSON.parse(readFileSync(join(projectFolder, 'package.json'), 'utf8')) as {
    version: string
  }

  // Core and channels exist before the window, so what they send first waits for its link.
  const link = Promise.withResolvers<WindowLink>()
  link.promise.catch(() => {})
  const channels = new Channels((message) => void link.promise.then((open) => open.send('host', message)))
  const incoming = new IncomingUrls(channels, options.urls)
  const claim = await claimProfile(profile.folder, options.urls, (urls) => incoming.add(urls))
  if (!claim) return undefined

  const files = new SupportFiles(profile.support)
  serveSupportFiles(channels, files)
  serveDeviceIdentity(channels, files)
  servePageHttp(channels)
  serveExternalPrograms(channels)
  const endMemoryWatch = watchMemoryPressure(channels)

  const logFiles = new LogFiles(join(profile.support, 'logs'))
  const logInWindow = serveLogFiles(channels, logFiles)

  const identity = { appVersion: version, buildNumber: version }
  const core = new CoreThread(
    {
      ...identity,
      supportFolder: profile.support,
      start: { dbPath: join(profile.support, 'vexlan.sqlite'), userUuid: localUser },
    },
    (message) => void link.promise.then((open) => open.send('core', message)),
    (reason) =>
      logInWindow({
        level: 'error',
        source: 'basalt',
        scope: 'BasaltRuntime',
        message: 'core_ended',
        error: reason,
      }),
  )

  const assets = await AssetServer.start(folder)
  const document = firstDocument({ ...identity, supportFolder: profile.support, files, core })
  assets.answer('/index.html', async (response) => {
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' })
    response.end(await document())
  })
  // The window's program must find its bindings, so it begins when they are there. It is loaded before.
  assets.answer('/begin.js', async (response) => {
    await link.promise
    response.writeHead(200, { 'content-type': 'text/javascript', 'cache-control': 'no-store' })
    response.end("import '/main.js'")
  })

  const ended = Promise.withResolvers<void>()
  let closing: Promise<void> | undefined
  const close = () => {
    closing ??= (async () => {
      endMemoryWatch()
      await running?.chromium.close().catch(() => {})
      await running?.ended
      await Promise.all([core.close(), files.settle()])
      logFiles.close()
      assets.close()
      claim.close()
      ended.resolve()
    })()
    return closing
  }

  let running: RunningChromium | undefined
  try {
    const launching = launchChromium({
      profileFolder: profile.engine,
      assetPort: assets.port,
      headless: options.headless,
      ...(options.debugPort !== undefined && { debugPort: options.debugPort }),
    })
    launching.catch(() => {})
    // Loaded while Chromium starts.
    const [{ PageEngine }, { readPageScripts }] = await Promise.all([
      import('../engine/page_engine.ts'),
      import('../engine/views/page_scripts.ts'),
    ])
    running = await launching
    const { chromium, processId } = running
    chromium.on('disconnected', close)
    const window = await openWindow(chromium)
    window.on('close', close)
    serveSystemUi(channels, window)
    const [opened] = await Promise.all([
      WindowLink.open(window, {
        core: (message) => core.receive(message),
        host: (message) => channels.receive(message),
      }),
      PageEngine.start({
        chromium,
        window,
        channels,
        pageScripts: readPageScripts(),
        downloadFolder: join(profile.temporary, 'page_downloads'),
      }),
    ])
    link.resolve(opened)
    if (options.size) await sizeWindow(window, options.size)
    return {
      profile,
      chromium,
      processId,
      window,
      core,
      channels,
      assetPort: assets.port,
      closed: ended.promise,
      close,
    }
  } catch (error) {
    link.reject(error)
    await close()
    throw error
  }
}
