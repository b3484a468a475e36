import { flushSync } from 'react-dom'
import { exitImmersiveMode } from '../chrome/immersive/immersive_mode.ts'
import { onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { homeUrl } from '../tabs/internal_pages.ts'
import { addressEditor, submitInFront } from './address_bar.ts'
import { toggleSpotlight } from './spotlight.tsx'

onWindowCommand('editAddress', () => {
  // Without the bars there is no field.
  flushSync(() => void exitImmersiveMode())
  addressEditor.beginAnew()
})
onWindowCommand('openSpotlight', toggleSpotlight)
onWindowCommand('goHome', () => submitInFront(homeUrl))
