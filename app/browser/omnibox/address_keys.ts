import { flushSync } from 'react-dom'
import type { KeyReport } from '../../../protocol/page_reports.ts'
import { exitImmersiveMode } from '../chrome/immersive/immersive_mode.ts'
import { onSystemBack } from '../pages/fullscreen/system_back.ts'
import { tabInFront } from '../pages/window_keys/tab_in_front.ts'
import { onForward, onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { homeUrl } from '../tabs/internal_pages.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { addressEditor, stopInFront, submitInFront } from './address_bar.ts'
import { toggleSpotlight } from './spotlight.tsx'

onWindowCommand('editAddress', () => {
  // Without the bars there is no field.
  flushSync(() => void exitImmersiveMode())
  addressEditor.beginAnew()
})
onWindowCommand('openSpotlight', toggleSpotlight)
onWindowCommand('goHome', () => submitInFront(homeUrl))
onForward(() => addressEditor.endEditing())

function stopLoading(): boolean {
  if (!tabInFront()?.state.isLoading) return false
  stopInFront()
  return true
}
onSystemBack('pageLoad', (cause) => cause === 'escape' && stopLoading())
addTabPageService(() => ({
  onWebViewCreated: (view) =>
    view.onPageMessage('key', (report) => {
      const { key, handled, repeat } = report as KeyReport
      if (key === 'Escape' && !handled && !repeat) stopLoading()
    }),
}))
