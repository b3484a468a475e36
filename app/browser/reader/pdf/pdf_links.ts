import { isWebScheme } from '../../../platform/link_checks.ts'
import { askForProgram } from '../../pages/external_programs/external_programs.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { shownUrl } from '../../tabs/tab_state.ts'
import { openTab } from '../../workspace/workspace.ts'
import type { OpenPdf } from './open_pdf_file.ts'
import { pageOf } from './pdf_outline.ts'

export interface PdfLink {
  readonly link: string
  readonly inNewTab: boolean
}

/** A link in a document leads as far as one in a web page, and no further. */
export function openPdfLink(tab: BrowserTabRuntime, { link, inNewTab }: PdfLink): void {
  const referrer = shownUrl(tab.state)
  const url = URL.parse(link, referrer)
  if (!url) return
  if (!isWebScheme(url.protocol.slice(0, -1))) {
    if (url.protocol !== 'vexlan:') void askForProgram(tab, url.href)
  } else if (inNewTab) {
    void openTab({ windowId: tab.state.windowId, url: url.href, focus: false, openerTabId: tab.id })
  } else {
    tab.navigation.load({ url: url.href, referrer })
  }
}

/** Links within the document jump there. The window itself follows none: the tab does. */
export function linkServiceOf({ library, document }: OpenPdf, openLink: (link: PdfLink) => void) {
  return class extends library.PDFLinkService {
    override async goToDestination(destination: string | unknown[]): Promise<void> {
      // A point is counted from the lower edge of its page, which must have its size by then.
      await document.getPage((await pageOf(document, destination)) + 1).catch(() => {})
      await super.goToDestination(destination as string)
    }

    override addLinkAttributes(link: HTMLAnchorElement, url: string, isNewWindow?: boolean): void {
      super.addLinkAttributes(link, url, isNewWindow)
      link.onclick = ({ ctrlKey, metaKey }) => {
        openLink({ link: url, inNewTab: ctrlKey || metaKey })
        return false
      }
      link.onauxclick = ({ button }) => {
        if (button === 1) openLink({ link: url, inNewTab: true })
      }
    }
  }
}
