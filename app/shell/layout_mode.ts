import { store } from '../platform/store.ts'
import { preferenceStore } from '../settings/preferences/preference_store.ts'
import { desktopLayoutProvider } from '../webview/user_agent/user_agent.ts'

/** From this width on there is room for the desktop layout. */
const wide = matchMedia('(min-width: 840px)')

/** Pages and their sleep follow the layout: the person's choice, else the window's width. */
export function showLayoutMode(): void {
  const mode = preferenceStore.read('layoutMode')
  store.set(desktopLayoutProvider, mode === 'automatic' ? wide.matches : mode === 'forceDesktop')
}

export function followLayoutMode(): void {
  wide.addEventListener('change', showLayoutMode)
  preferenceStore.watch('layoutMode', showLayoutMode)
  showLayoutMode()
}
