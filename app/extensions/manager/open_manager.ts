import { createElement } from 'react'
import { pushFramedPage } from '../../design/routes/framed_page.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'

let isOpen = false

/** Where the person manages extensions. Resolves when it has been left. */
export async function openExtensionsPage(): Promise<void> {
  if (isOpen) return
  isOpen = true
  try {
    const { ExtensionsPage } = await import('./ExtensionsPage.tsx')
    await pushFramedPage(({ close }) => createElement(ExtensionsPage, { onClose: () => close() }), {
      id: 'browser-extensions',
      hasRoom: () => store.get(desktopLayoutProvider),
    })
  } finally {
    isOpen = false
  }
}
