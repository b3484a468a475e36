import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { onWindowCommand } from '../pages/window_keys/window_keys.ts'
import { homeUrl } from '../tabs/internal_pages.ts'
import { addressEditor, submitInFront } from './address_bar.ts'
import { toggleSpotlight } from './spotlight.tsx'

onWindowCommand('editAddress', () => addressEditor.placeCaretAtEnd())
// A phone has no room for it.
onWindowCommand('openSpotlight', () =>
  store.get(desktopLayoutProvider) ? toggleSpotlight() : addressEditor.placeCaretAtEnd(),
)
onWindowCommand('goHome', () => submitInFront(homeUrl))
