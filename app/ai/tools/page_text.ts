import type { PageText } from '../../../protocol/window_tools.ts'
import { extractReadableArticle } from '../../browser/reader/readability_bridge.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'

/** As much as one message to the core should hold. */
const longestText = 400_000

export const cutText = (page: PageText): PageText => ({ ...page, text: page.text.slice(0, longestText) })

/** The article of a page, or all its words when it has none. */
export async function readPageText(page: VexlanWebViewController): Promise<PageText> {
  const known = { url: page.getUrl() ?? '', title: page.getTitle() ?? '' }
  try {
    const { url, title, renderedContent } = await extractReadableArticle(page, known, { isWhole: true })
    return cutText({ url, title, text: renderedContent })
  } catch (error) {
    const text = await page.evaluateJavascript('document.body?.innerText')
    if (typeof text !== 'string' || text.trim() === '') throw error
    return cutText({ ...known, text })
  }
}
