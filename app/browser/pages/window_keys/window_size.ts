/** Pages can be made larger, our window never: what the engine does to it is taken back and done to the page in front. */
import { windowKeys } from '../../../../protocol/host_channels.ts'
import { callHost } from '../../../platform/host_channels.ts'
import { logError } from '../../../telemetry/app_logger.ts'
import { tabInFront } from './tab_in_front.ts'
import { runWindowCommand } from './window_keys.ts'

// Two fingers on a touchpad come as a wheel with Control.
addEventListener(
  'wheel',
  (event) => {
    if (event.ctrlKey) event.preventDefault()
  },
  { passive: false },
)

// Not by `touch-action`: with it the engine begins to scroll before a list or a menu can keep a finger for itself.
addEventListener(
  'touchstart',
  (event) => {
    if (event.touches.length > 1) event.preventDefault()
  },
  { passive: false },
)

/** How much of what two fingers do now the page in front has already had. */
let takenScale = 1
visualViewport?.addEventListener('resize', () => {
  const { scale, offsetLeft, offsetTop } = visualViewport as VisualViewport
  const factor = scale / takenScale
  takenScale = scale
  if (scale === 1 || factor === 1) return
  // The one point that has not moved.
  const moved = 1 - 1 / scale
  void tabInFront()?.page?.pinch(factor, { x: offsetLeft / moved, y: offsetTop / moved })
  void takeBack()
})

/** Also when the window comes to another display; the host knows which it was. */
function watchResolution(): void {
  const resolution = matchMedia(`(resolution: ${devicePixelRatio}dppx)`)
  resolution.addEventListener('change', () => void takeBack().finally(watchResolution), { once: true })
}

async function takeBack(): Promise<void> {
  try {
    const scale = await callHost(windowKeys.unscale)
    if (scale !== 1) runWindowCommand(scale > 1 ? 'zoomIn' : 'zoomOut')
  } catch (error) {
    logError('window_scale_failed', error, 'WindowKeys')
  }
}

watchResolution()
