import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

const mostLines = 5000
const periodMs = 10_000

/**
 * In the page's own world. The engine brings the window each line that a page writes to its console, and both take longer
 * over it than the page: one that writes without end would hold up everything else. Counted is whoever asks for the
 * method. The page calls the engine's own one then, and developer tools name the page's line.
 */
const source = `(() => {
  const { apply, defineProperty, ownKeys } = Reflect
  const now = performance.now.bind(performance)
  const { warn } = console
  let count = 0
  let beganAtMs = now()
  const isTooMuch = () => {
    if (++count <= ${mostLines}) return false
    if (now() - beganAtMs > ${periodMs}) {
      beganAtMs = now()
      count = 1
      return false
    }
    if (count === ${mostLines + 1}) warn('${mostLines} lines in ${periodMs / 1000} seconds: the next ones are left out.')
    return true
  }
  for (const name of ownKeys(console)) {
    const write = console[name]
    if (typeof write !== 'function') continue
    // Whoever keeps it for later is heard then.
    const writeUnlessTooMuch = function () { if (!isTooMuch()) return apply(write, this, arguments) }
    const common = { enumerable: true, configurable: true }
    defineProperty(console, name, {
      ...common,
      get: () => isTooMuch() ? writeUnlessTooMuch : write,
      set: (value) => defineProperty(console, name, { ...common, value, writable: true }),
    })
  }
})()`

export function limitConsole(view: LiveView): void {
  view.onEachSession((session) => {
    const script = { source, runImmediately: true }
    void session.send('Page.addScriptToEvaluateOnNewDocument', script).catch(ignoreIfGone)
  })
}
