import { articleTitle, lettersOf } from './article_title.ts'

/** The subject of a ticket or of a letter often stands below that of its project or folder. */
export const titles = 'h1, h2, h3'

export function titleOf(page: Document): string {
  const named = (name: string) =>
    page.querySelector<HTMLMetaElement>(`meta[property="${name}"], meta[name="${name}"]`)?.content.trim()
  // Above the text, some books have their own name as a heading, on each page.
  const leads = ({ localName, textContent }: Element) =>
    localName === 'h1' ||
    (!!lettersOf(textContent) && lettersOf(page.title).startsWith(lettersOf(textContent)))
  const text = [...page.querySelectorAll('main :is(h1, h2)')].find(leads)?.closest('main')
  const headings = [...(text ?? page).querySelectorAll(titles)].filter((heading) => !leadsToStart(heading))
  return articleTitle({
    documentTitle: page.title,
    headings: headings.map((heading) =>
      textWithoutButtons(heading)
        .replace(/\s+/g, ' ')
        .replace(/(?:¶|\s#|[\s\u200b\p{Co}])+$/u, '')
        .trim(),
    ),
    previewTitle: named('og:title'),
    siteName: named('og:site_name') ?? named('application-name'),
  })
}

export function textWithoutButtons(heading: Element): string {
  const copy = heading.cloneNode(true) as Element
  for (const button of copy.querySelectorAll('button')) button.remove()
  return copy.textContent
}

/** As the site's own name does. */
function leadsToStart(heading: Element): boolean {
  const link = heading.closest('a') ?? heading.querySelector('a')
  return link !== null && link.textContent.trim() === heading.textContent.trim() && isStart(link.href)
}

/** Of the site, or of the manual that the page belongs to. */
function isStart(address: string): boolean {
  const url = URL.parse(address)
  if (url?.origin !== location.origin || url.search || url.hash) return false
  const folder = url.pathname.replace(/\/index\.html?$/, '/')
  const isAbove = folder !== url.pathname && location.pathname.startsWith(folder)
  return folder === '/' || (isAbove && url.pathname !== location.pathname)
}
