import type { Browser as Chromium } from 'puppeteer-core'
import { ignoreIfGone } from './views/ignore_if_gone.ts'

/**
 * The engine asks for the site's icon with every page, and shows it nowhere: the window's own icons are asked for apart.
 * Only here can its request be told from those for the pictures of the page, which are of the type `Image`.
 */
export async function refuseIconsOfEngine(chromium: Chromium): Promise<void> {
  const session = await chromium.target().createCDPSession()
  session.on('Fetch.requestPaused', ({ requestId, request }) => {
    // Scripts of workers are of that type too.
    const isIcon = request.headers.Accept?.startsWith('image/')
    const answer = isIcon
      ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : session.send('Fetch.continueRequest', { requestId })
    answer.catch(ignoreIfGone)
  })
  await session.send('Fetch.enable', { patterns: [{ resourceType: 'Other' }] })
}
