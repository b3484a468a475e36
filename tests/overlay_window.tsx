import './page_window.ts'
import '../app/design/tokens.css'
import { Check } from 'lucide-react'
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import { GlassContextMenuTrigger } from '../app/design/menus/GlassContextMenuTrigger.tsx'
import { BrowserToastHost } from '../app/design/overlays/BrowserToastHost.tsx'
import { GlassModalHost } from '../app/design/overlays/GlassModalHost.tsx'
import { showGlassSheet } from '../app/design/overlays/GlassPopupSheet.tsx'
import { showGlassConfirmDialog } from '../app/design/overlays/glass_alert.tsx'
import { glassModalStack } from '../app/design/overlays/overlay_stack.ts'
import { showBrowserToast } from '../app/design/overlays/toasts.ts'
import { PressableBox } from '../app/design/press/PressableBox.tsx'
import { drawSoon } from '../app/platform/draw_soon.ts'

/** The window of `page_window.ts` with the overlay host around it, and a sheet from which a question opens. */
const openSheet = () => showGlassSheet(() => ({ title: 'Bookmark', children: <Question /> }))
const nextFrame = () =>
  new Promise<number>((resolve) => requestAnimationFrame(() => resolve(performance.now())))

function Question() {
  const ask = () =>
    showGlassConfirmDialog(() => ({ title: 'Delete?', confirm: { label: 'Delete', isDestructive: true } }))
  return (
    <button type="button" data-testid="ask" onClick={ask}>
      Delete…
    </button>
  )
}

const testOverlays = {
  openSheet: () => void openSheet(),

  showToasts(): void {
    const options = { action: { label: 'View', onPressed() {} }, stays: true }
    showBrowserToast(Check, 'Download started', options)
    showBrowserToast(Check, 'Download failed: the server has sent less than it had promised to send', options)
    showBrowserToast(Check, 'Bookmark added', { stays: true })
  },

  /** Whether a notice that no press brings is there before anything else runs. */
  async isNoticeDrawnSoon(): Promise<boolean> {
    await new Promise((resolve) => setTimeout(resolve))
    drawSoon(() => showBrowserToast(Check, 'Tab closed'))
    await Promise.resolve()
    return document.querySelector('[role="status"]')?.textContent.includes('Tab closed') ?? false
  },

  /** Opens and closes a sheet. When it was first drawn, and how many frames a second there were on its way in. */
  async sheetFigures(): Promise<{ firstFrameMs: number; framesPerSecond: number }> {
    const began = performance.now()
    const closed = openSheet()
    while (!document.querySelector('[role="dialog"]')) await nextFrame()
    const first = await nextFrame()
    let frames = 0
    let last = first
    for (; last - first < 500; frames++) last = await nextFrame()
    glassModalStack.handleBack()
    await closed
    return { firstFrameMs: first - began, framesPerSecond: (frames * 1000) / (last - first) }
  },

  async openAndCloseSheets(count: number): Promise<void> {
    document.documentElement.dataset.reduceMotion = ''
    for (let done = 0; done < count; done++) {
      const closed = openSheet()
      await nextFrame()
      glassModalStack.handleBack()
      await closed
    }
  },
}
Object.assign(globalThis, { testOverlays })

/** At the window's edge, above the page: what was chosen from its menu is written into it. */
function Bookmark() {
  const [chosen, setChosen] = useState<readonly string[]>([])
  const entries = ['open', 'copy', 'delete'].map((id) => ({
    id,
    title: id,
    onSelected: () => setChosen((earlier) => [...earlier, id]),
  }))
  return (
    <GlassContextMenuTrigger entries={entries} style={{ position: 'fixed', zIndex: 1, right: 0, bottom: 0 }}>
      <PressableBox
        data-testid="bookmark"
        style={{ padding: 12, background: 'var(--card)' }}
        onTap={() => {}}
      >
        Bookmark {chosen.join(' ')}
      </PressableBox>
    </GlassContextMenuTrigger>
  )
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <BrowserToastHost>
    <GlassModalHost>
      <Bookmark />
    </GlassModalHost>
  </BrowserToastHost>,
)
