import { systemUi } from '../../../../protocol/host_channels.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'

const holders = new Set<object>()
/** One call at a time, so that the last one counts. */
let lastCall: Promise<void> = Promise.resolve()

/**
 * The window fills the screen while anybody holds it there. Pages that fill the screen need no hold: the engine takes
 * care of the window for them.
 */
export function holdSystemFullscreen(holder: object, isHeld: boolean): Promise<void> {
  const wasEmpty = holders.size === 0
  if (isHeld) holders.add(holder)
  else holders.delete(holder)
  const isFullscreen = holders.size > 0
  if (isFullscreen !== wasEmpty) return lastCall
  const call = lastCall.then(() => callHost(systemUi.setFullscreen, isFullscreen))
  lastCall = call.catch((error) => {
    logWarning(`system_fullscreen_failed fullscreen=${isFullscreen}`, {
      scope: 'BrowserSystemFullscreen',
      error,
    })
  })
  return call
}
