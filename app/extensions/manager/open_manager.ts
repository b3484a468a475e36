import { createElement } from 'react'
import { showGlassModal } from '../../design/overlays/overlay_stack.ts'
import { pushPage } from '../../design/routes/pages.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'

let isOpen = false

/** Where the person manages extensions. Resolves when it has been left. */
export async function openExtensionsPage(): Promise<void> {
  if (isOpen) return
  isOpen = true
  try {
    const { ExtensionsPage } = await import('./ExtensionsPage.tsx')
    const render = ({ close }: { readonly close: () => void }) =>
      createElement(ExtensionsPage, { onClose: () => close() })
    if (store.get(desktopLayoutProvider))
      await showGlassModal(render, {
        id: 'browser-extensions',
        presentation: 'framedPage',
        barrierColour: 'rgb(0 0 0 / 30%)',
      })
    else await pushPage(render)
  } finally {
    isOpen = false
  }
}
