import { isProbablyReaderable, Readability } from '@mozilla/readability'
import { installedHost } from '../../plugin_host/installed_host.ts'
import { plainText, readTextBlocks, renderedText } from './article_text.ts'
import { findSearchResults } from './search_results.ts'

installedHost()?.register({
  id: 'browser_readability_extractor',
  commands: { extract, searchResults: findSearchResults },
})

/** Works on a copy: the library takes a document apart to find the article in it. */
function extract() {
  const copy = document.cloneNode(true) as Document
  keepFormulas(copy)
  const article = new Readability<Element>(copy, { serializer: (node) => node as Element }).parse()
  const blocks = article?.content ? readTextBlocks(article.content) : []
  return {
    url: location.href,
    title: article?.title ?? document.title,
    plainText: plainText(blocks),
    renderedContent: renderedText(blocks),
    isProbablyReaderable: isProbablyReaderable(document),
    contentHtml: article?.content?.innerHTML ?? '',
    excerpt: article?.excerpt ?? '',
    siteName: article?.siteName ?? '',
    byline: article?.byline ?? '',
    lang: article?.lang ?? '',
    published: article?.publishedTime ?? '',
  }
}

/** Typesetters draw a formula from many small elements or as an image, and hide its source beside that. */
function keepFormulas(copy: Document): void {
  for (const formula of copy.querySelectorAll('math')) {
    formula.closest('.katex, .mwe-math-element, mjx-container, .MathJax')?.replaceWith(formula)
  }
}
