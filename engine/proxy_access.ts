import type { Browser as Chromium, Page } from 'puppeteer-core'
import { findOwnWorker } from '../host/engine_ways.ts'
import type { ProxyLogins } from '../host/proxy_logins.ts'
import { nowhere } from '../protocol/nowhere.ts'
import { ignoreIfGone } from './views/ignore_if_gone.ts'

const address = `${nowhere}extensions`
/** The engine asks for a password where somebody follows the requests. */
export const nowherePattern = { urlPattern: address, requestStage: 'Request' } as const

/**
 * The engine knows a proxy's password apart for pages, for the workers of extensions, and for the extensions' own pages
 * in our window, but lets only pages ask for it. Once it is known, one request in each of the other places tells it there.
 */
export function letExtensionsThroughProxy(chromium: Chromium, window: Page, logins: ProxyLogins): void {
  const expression = `void fetch('${address}', { mode: 'no-cors' }).catch(() => {})`
  const tellWorkers = async () => {
    const session = await (await findOwnWorker(chromium))?.createCDPSession()
    await session?.send('Runtime.evaluate', { expression })
    await session?.detach()
  }
  logins.follow(() => {
    tellWorkers().catch(ignoreIfGone)
    window.evaluate(expression).catch(ignoreIfGone)
  })
}
