import type { ImportedBookmark } from '../../../protocol/bookmarks.ts'
import { parseHtml } from '../../platform/parse_html.ts'
import { effectiveTitle, isBookmarkable } from './bookmark_tree.ts'

/**
 * The file that all browsers write for each other: lists within lists, each behind the heading that names its folder.
 * Addresses that are no pages, such as those with a script in them, stay behind.
 */
export function readExportedBookmarks(html: string): readonly ImportedBookmark[] {
  const found: ImportedBookmark[] = []
  let heading: string | undefined
  const read = (element: Element, folder: number | undefined): void => {
    let inner = folder
    if (element.localName === 'h3') heading = element.textContent.trim()
    else if (element.localName === 'dl' && heading) {
      inner = found.push({ title: heading, url: undefined, folder }) - 1
      heading = undefined
    } else if (element.localName === 'a') {
      const url = element.getAttribute('href') ?? ''
      const title = effectiveTitle({ url, title: element.textContent })
      if (isBookmarkable(url)) found.push({ title, url: url.trim(), folder })
    }
    for (const child of element.children) read(child, inner)
  }
  read(parseHtml(html).body, undefined)
  return found
}
