import { extensionSandbox } from '../../../protocol/extension_page.ts'

const keptMs = 10_000
let frame: HTMLIFrameElement | undefined
let leaving: ReturnType<typeof setTimeout> | undefined

/**
 * The person is about to open the extension's popup. Its process takes longer to begin than everything else in it, and a
 * small file in a frame of ours has the same one.
 */
export function beginProcessOf(extensionId: string): void {
  const src = `chrome-extension://${extensionId}/manifest.json`
  clearTimeout(leaving)
  leaving = setTimeout(() => {
    frame?.remove()
    frame = undefined
  }, keptMs)
  if (frame?.src === src) return
  frame?.remove()
  frame = document.createElement('iframe')
  frame.hidden = true
  frame.setAttribute('sandbox', extensionSandbox)
  frame.src = src
  document.body.append(frame)
}
