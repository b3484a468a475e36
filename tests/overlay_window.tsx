import './page_window.ts'
import '../app/design/tokens.css'
import { createRoot } from 'react-dom/client'
import { BrowserToastHost } from '../app/design/overlays/BrowserToastHost.tsx'
import { GlassModalHost } from '../app/design/overlays/GlassModalHost.tsx'
import { showGlassSheet } from '../app/design/overlays/GlassPopupSheet.tsx'
import { showGlassConfirmDialog } from '../app/design/overlays/glass_alert.tsx'

/** The window of `page_window.ts` with the overlay host around it, and a sheet from which a question opens. */
const openSheet = () => void showGlassSheet(() => ({ title: 'Bookmark', children: <Question /> }))
Object.assign(globalThis, { openSheet })

function Question() {
  const ask = () =>
    showGlassConfirmDialog(() => ({ title: 'Delete?', confirm: { label: 'Delete', isDestructive: true } }))
  return (
    <button type="button" data-testid="ask" onClick={ask}>
      Delete…
    </button>
  )
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <BrowserToastHost>
    <GlassModalHost>
      <main />
    </GlassModalHost>
  </BrowserToastHost>,
)
