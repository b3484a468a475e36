import type { CDPSession, Browser as Chromium, Page } from 'puppeteer-core'
import { ignoreIfGone } from '../views/ignore_if_gone.ts'
import { readPageScript } from '../views/page_scripts.ts'

/** What an extension can begin by itself: documents that nobody sees, and windows that those open. */
const unseen = [{ type: 'background_page' }, { type: 'page' }, { type: 'other' }, { exclude: true }]
const frames = [{ type: 'iframe' }, { exclude: true }]

/**
 * Extensions have their pages in frames of our window, and some that nobody sees. None of those, whatever it shows, may
 * reach the window itself.
 */
export async function guardFrames(engine: Chromium, window: Page): Promise<void> {
  const source = readPageScript('extensions/frame_guard')
  const follow = (session: CDPSession, filter: typeof frames) => {
    session.on('Target.attachedToTarget', ({ sessionId }) => {
      const document = session.connection()?.session(sessionId)
      if (!document) return
      const commands = [
        document.send('Page.enable'),
        document.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true }),
        follow(document, frames),
        document.send('Runtime.runIfWaitingForDebugger'),
      ]
      Promise.all(commands).catch(ignoreIfGone)
    })
    return session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter,
    })
  }
  await Promise.all([
    engine
      .target()
      .createCDPSession()
      .then((session) => follow(session, unseen)),
    window.createCDPSession().then((session) => follow(session, frames)),
  ])
}
