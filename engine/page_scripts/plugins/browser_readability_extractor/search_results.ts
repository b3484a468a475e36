import { plainText, readTextBlocks } from './article_text.ts'

interface SearchResult {
  readonly title: string
  readonly url: string
  readonly snippet: string
}

/** Every search engine makes the title of a result a heading and a link; the rest changes with each of their designs. */
const titles = 'a[href] :is(h2, h3), :is(h2, h3) a[href]'
const longestSnippet = 400

export function findSearchResults(): SearchResult[] {
  const found = new Map<string, SearchResult>()
  for (const heading of document.querySelectorAll(titles)) {
    const link = heading.closest<HTMLAnchorElement>('a[href]')
    const title = heading.textContent.replace(/\s+/g, ' ').trim()
    const url = link && destination(link)
    if (title && url && !found.has(url)) found.set(url, { title, url, snippet: textAround(heading, title) })
  }
  return [...found.values()]
}

/** All that stands with this title and no other. */
function textAround(heading: Element, title: string): string {
  let block = heading
  while (block.parentElement && block.parentElement.querySelectorAll(titles).length === 1)
    block = block.parentElement
  const text = plainText(readTextBlocks(block)).replace(/\s+/g, ' ')
  return text.replace(title, '').trim().slice(0, longestSnippet)
}

/** Engines count clicks by leading them over an address of their own, which says where it goes. */
function destination(link: HTMLAnchorElement): string | undefined {
  const stated = link.closest('[mu]')?.getAttribute('mu')
  const url = URL.parse(stated || link.href)
  if (!url || !/^https?:$/.test(url.protocol)) return undefined
  const { searchParams: parts, pathname, origin } = url
  const coded = pathname === '/ck/a' && parts.get('u')?.match(/^a1(.+)/)?.[1]
  const next = coded
    ? decoded(coded)
    : (parts.get('uddg') ?? (pathname === '/url' ? parts.get('q') : undefined))
  if (next && /^https?:/.test(next)) return next
  const isFurtherSearch = origin === location.origin && (parts.has('q') || parts.has('wd'))
  return isFurtherSearch ? undefined : url.href
}

function decoded(base64: string): string | undefined {
  try {
    return atob(base64.replaceAll('-', '+').replaceAll('_', '/'))
  } catch {
    return undefined
  }
}
