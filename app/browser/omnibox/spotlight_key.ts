import type { KeyReport } from '../../../protocol/page_reports.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { toggleSpotlight } from './spotlight.tsx'

const isMac = navigator.platform.startsWith('Mac')

type KeyPress = Pick<KeyReport, 'key' | 'altKey' | 'ctrlKey' | 'metaKey'>

function isSpotlightKey({ key, altKey, ctrlKey, metaKey }: KeyPress): boolean {
  const isMain = isMac ? metaKey && !ctrlKey : ctrlKey && !metaKey
  return isMain && !altKey && key.toLowerCase() === 'k' && store.get(desktopLayoutProvider)
}

addEventListener('keydown', (event) => {
  if (event.defaultPrevented || !isSpotlightKey(event)) return
  event.preventDefault()
  if (!event.repeat) toggleSpotlight()
})

// A page that has a use of its own for it keeps it.
addTabPageService(() => ({
  onWebViewCreated: (view) =>
    view.onPageMessage('key', (report) => {
      const press = report as KeyReport
      if (!press.handled && !press.repeat && isSpotlightKey(press)) toggleSpotlight()
    }),
}))
