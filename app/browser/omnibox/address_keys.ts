import { onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { homeUrl } from '../tabs/internal_pages.ts'
import { addressEditor, submitInFront } from './address_bar.ts'
import { toggleSpotlight } from './spotlight.tsx'

onWindowCommand('editAddress', () => addressEditor.beginAnew())
onWindowCommand('openSpotlight', toggleSpotlight)
onWindowCommand('goHome', () => submitInFront(homeUrl))
