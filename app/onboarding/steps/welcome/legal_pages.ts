import { openInAppView } from '../../../browser/in_app_view/in_app_view.ts'
import { type LegalPage, legalPageUrl } from '../../../product/site.ts'

/** Over the first run: nothing else opens before the person has agreed. */
export function openLegalPage(page: LegalPage): void {
  openInAppView({ url: legalPageUrl(page), showTitle: true, menuItems: [] })
}
