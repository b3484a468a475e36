import { openInAppView } from '../../../browser/in_app_view/in_app_view.ts'

/** The maker's site, which the program serves itself. */
const siteOrigin = 'http://site.vexlan.localhost'

/** Over the first run: nothing else opens before the person has agreed. */
export function openLegalPage(name: 'user-agreement' | 'privacy-policy'): void {
  openInAppView({ url: `${siteOrigin}/legal/${name}.html`, showTitle: true, menuItems: [] })
}
