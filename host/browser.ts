import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { fileURLToPath } from 'node:url'
import type { Browser as Chromium, Page } from 'puppeteer-core'
import type { Channels } from './channels.ts'
import { startChromium } from './chromium.ts'
import type { CoreThread } from './core_thread.ts'
import { IncomingUrls } from './incoming_urls.ts'
import type { Options } from './options.ts'
import { openProfile, type Profile } from './profile.ts'
import { claimProfile } from './single_instance.ts'

export const windowFolder = fileURLToPath(new URL('../.build/window', import.meta.url))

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

/**
 * Opens the browser, or hands the addresses to the one that already has this profile. Chromium takes longest to start,
 * so only what it needs is loaded before it. Meanwhile `prepareWindow` brings the window's files up to date.
 */
export async function openBrowser(
  options: Options,
  folder = windowFolder,
  prepareWindow?: () => Promise<void>,
): Promise<Browser | undefined> {
  const profile = openProfile(options.profile)
  const incoming = new IncomingUrls(options.urls)
  const claim = await claimProfile(profile.folder, options.urls, (urls) => incoming.add(urls))
  if (!claim) return undefined
  try {
    const port = createServer().listen(0, '127.0.0.1')
    await once(port, 'listening')
    const assetPort = (port.address() as AddressInfo).port
    const { headless, debugPort } = options
    const engine = startChromium({ profileFolder: profile.engine, assetPort, headless, debugPort })
    await prepareWindow?.()
    const { runBrowser } = await import('./running_browser.ts')
    return await runBrowser({ options, profile, folder, claim, incoming, port, engine })
  } catch (error) {
    claim.close()
    throw error
  }
}
