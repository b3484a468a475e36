import type { Page } from 'puppeteer-core'
import type { Ground } from './before_window.ts'
import type { BrowserEnd } from './browser.ts'
import { isWindowUninstalled } from './chromium.ts'
import type { StartedBrowser } from './running_browser.ts'
import { inTime } from './time_limit.ts'

/** Somebody's will. All others are the engine's own end. */
const endingSignals: ReadonlySet<NodeJS.Signals> = new Set(['SIGHUP', 'SIGINT', 'SIGKILL', 'SIGTERM'])

/** How everything ends, whoever wants it. */
export class BrowserClosing {
  readonly #started: StartedBrowser
  readonly #ground: Ground
  readonly #closed = Promise.withResolvers<BrowserEnd>()
  #closing: Promise<void> | undefined
  #isLost = false

  constructor(started: StartedBrowser, ground: Ground) {
    this.#started = started
    this.#ground = ground
  }

  get closed(): Promise<BrowserEnd> {
    return this.#closed.promise
  }

  readonly close = (): Promise<void> => {
    this.#closing ??= this.#close()
    return this.#closing
  }

  /** Without its window, nothing is left of the browser. */
  follow(window: Page, isAttacked: () => Promise<boolean>): void {
    const { engine } = this.#started
    window.on('close', async () => {
      // With the window the engine deletes what all sites have stored. The next start installs it again, and finds that.
      if (!this.#closing && (await isWindowUninstalled(engine.transport))) engine.kill()
      // It asks before it closes by the person's own will, so this one may have been lost.
      this.#isLost = !this.#closing && (await isAttacked().catch(() => false))
      if (this.#isLost) this.#ground.telemetry.log.log('error', 'window_lost_to_extension', { scope: 'Host' })
      void this.close()
    })
  }

  async #close(): Promise<void> {
    const { engine, incoming, claim, core } = this.#started
    const { files, telemetry, endWatches, endServers } = this.#ground
    const hasEndedItself = engine.transport.hasEnded
    incoming.close()
    endWatches()
    const tooLate = setTimeout(engine.kill, 10_000)
    await this.#storeAll()
    await this.#ground.withWindow.chromium?.close().catch(() => {})
    engine.transport.close()
    const { signal } = await engine.ended
    clearTimeout(tooLate)
    if (hasEndedItself && signal && !endingSignals.has(signal)) this.#isLost = true
    await Promise.all([core.core.close(), files.settle()])
    await telemetry.close()
    endServers()
    claim.close()
    this.#closed.resolve(this.#isLost ? 'lost' : 'closed')
  }

  async #storeAll(): Promise<void> {
    const { withWindow } = this.#ground
    const { pages } = withWindow
    // Storing has the engine write its cookies down.
    const stored = pages && Promise.all([pages.keepSessionCookies(), pages.storeKeptSessions()])
    if (stored) await inTime(1000, stored).catch(() => {})
    await withWindow.link?.storeAll()
    this.#started.core.core.hand({ saving: 'ends' })
  }
}
