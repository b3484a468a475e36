import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

const mostLines = 5000
const periodMs = 10_000

/**
 * In the page's own world. The engine brings the window each line that a page writes to its console, and both take longer
 * over it than the page: one that writes without end would hold up everything else.
 *
 * A proxy looks for its trap at each call, and calls the engine's method where it finds none. So the page's line stays the
 * last one before it, as developer tools show it.
 */
const source = `(() => {
  const now = performance.now.bind(performance)
  const { warn } = console
  const leaveOut = () => {}
  const limit = (...names) => {
    let count = 0
    let beganAtMs = now()
    const limited = {
      get apply() {
        if (++count <= ${mostLines}) return
        if (now() - beganAtMs > ${periodMs}) {
          beganAtMs = now()
          count = 1
          return
        }
        if (count === ${mostLines + 1}) warn('${mostLines} lines in ${periodMs / 1000} seconds: the next ones are left out.')
        return leaveOut
      },
    }
    for (const name of names) console[name] = new Proxy(console[name], limited)
  }
  limit('log', 'info', 'debug', 'dir', 'dirxml', 'table', 'trace', 'count', 'group', 'groupCollapsed')
  // What matters most is not lost among the others.
  limit('error', 'warn')
})()`

export function limitConsole(view: LiveView): void {
  view.onEachSession((session) => {
    const script = { source, runImmediately: !view.isEmpty }
    void session.send('Page.addScriptToEvaluateOnNewDocument', script).catch(ignoreIfGone)
  })
}
