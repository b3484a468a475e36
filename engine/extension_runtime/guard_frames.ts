import type { CDPSession, Page } from 'puppeteer-core'
import { ignoreIfGone } from '../views/ignore_if_gone.ts'
import { readPageScript } from '../views/page_scripts.ts'

/** Extensions have their pages in frames of our window. None of those, whatever it shows, may reach the window itself. */
export async function guardFrames(window: Page): Promise<void> {
  const source = readPageScript('extensions/frame_guard')
  const follow = (session: CDPSession) => {
    session.on('Target.attachedToTarget', ({ sessionId }) => {
      const frame = session.connection()?.session(sessionId)
      if (!frame) return
      const commands = [
        frame.send('Page.enable'),
        frame.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true }),
        follow(frame),
        frame.send('Runtime.runIfWaitingForDebugger'),
      ]
      Promise.all(commands).catch(ignoreIfGone)
    })
    return session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }, { exclude: true }],
    })
  }
  await follow(await window.createCDPSession())
}
