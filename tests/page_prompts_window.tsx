import './tabs_window.ts'
import '../app/design/tokens.css'
import { createRoot } from 'react-dom/client'
import { followSystemBack } from '../app/browser/pages/fullscreen/system_back.ts'
import { changeSiteSettings } from '../app/browser/site_settings/site_settings.ts'
import { BrowserToastHost } from '../app/design/overlays/BrowserToastHost.tsx'
import { dispatchBack } from '../app/design/overlays/back_dispatcher.ts'
import { GlassModalHost } from '../app/design/overlays/GlassModalHost.tsx'
import { setAppLocale } from '../app/l10n/l10n.ts'
import { BrowserSiteSettingsChange } from '../protocol/preferences.ts'

/** The window of `tabs_window.ts` that also shows what pages ask. */
followSystemBack()
const testPrompts = {
  back: () => dispatchBack(),
  decideLocation: (origin: string, permission: 'allow' | 'block') =>
    changeSiteSettings({ origin, isPrivate: false }, BrowserSiteSettingsChange.of.location({ permission })),
}
export type TestPrompts = typeof testPrompts
Object.assign(globalThis, { testPrompts })
await setAppLocale('en')
createRoot(document.getElementById('root') as HTMLElement).render(
  <BrowserToastHost>
    <GlassModalHost>
      <main />
    </GlassModalHost>
  </BrowserToastHost>,
)
