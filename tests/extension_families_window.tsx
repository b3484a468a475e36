import './extensions_window.ts'
import '../app/design/tokens.css'
import { createRoot } from 'react-dom/client'
import { BrowserToastHost } from '../app/design/overlays/BrowserToastHost.tsx'
import { GlassModalHost } from '../app/design/overlays/GlassModalHost.tsx'
import { setAppLocale } from '../app/l10n/l10n.ts'

/** The window of the extension tests with its dialogs, and with the extensions' own pages in frames. */
await setAppLocale('en')
createRoot(document.getElementById('root') as HTMLElement).render(
  <BrowserToastHost>
    <GlassModalHost>
      <main />
    </GlassModalHost>
  </BrowserToastHost>,
)

const frames = new Map<string, Promise<HTMLIFrameElement>>()

function openPanel(id: string): Promise<HTMLIFrameElement> {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-scripts allow-same-origin')
  frame.src = `chrome-extension://${id}/panel.html`
  document.body.append(frame)
  return new Promise((resolve) => frame.addEventListener('load', () => resolve(frame), { once: true }))
}

const testPanels = {
  /** What the extension's panel answers when the person wants a step of it. */
  async ask(id: string, step: string): Promise<unknown> {
    const opening = frames.get(id) ?? openPanel(id)
    frames.set(id, opening)
    const panel = (await opening).contentWindow as Window
    return new Promise((resolve) => {
      const hear = ({ source, data }: MessageEvent) => {
        if (source !== panel || data.step !== step) return
        removeEventListener('message', hear)
        resolve(data.found)
      }
      addEventListener('message', hear)
      panel.postMessage(step, '*')
    })
  },
}
export type TestPanels = typeof testPanels
Object.assign(globalThis, { testPanels })
