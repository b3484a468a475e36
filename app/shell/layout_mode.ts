import { preferenceStore } from '../settings/preferences/preference_store.ts'
import { desktopLayoutProvider } from '../webview/user_agent/user_agent.ts'
import { store } from './store.ts'

/** From this width on, in pixels, the window has room for the desktop layout. */
const desktopWidth = 840

/** Pages and their sleep follow the layout: the person's choice, else the window's width. */
export function followLayoutMode(): void {
  const wide = matchMedia(`(min-width: ${desktopWidth}px)`)
  const update = () => {
    const mode = preferenceStore.read('layoutMode')
    store.set(desktopLayoutProvider, mode === 'automatic' ? wide.matches : mode === 'forceDesktop')
  }
  wide.addEventListener('change', update)
  preferenceStore.watch('layoutMode', update)
  update()
}
