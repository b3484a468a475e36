import { isProbablyReaderable, Readability } from '@mozilla/readability'
import { leaveUnseen } from '../../framed_text/leave_unseen.ts'
import { restoreOriginals, wantTranslated } from '../../original_text.ts'
import { installedHost } from '../../plugin_host/installed_host.ts'
import { articleStands } from './article_stands.ts'
import { plainText, readTextBlocks, renderedText } from './article_text.ts'
import { lettersOf } from './article_title.ts'
import { keepCode } from './keep_code.ts'
import { keepFormulas } from './keep_formulas.ts'
import { keepMostText } from './keep_most_text.ts'
import { keepPictureSizes } from './keep_picture_sizes.ts'
import { keepReadings } from './keep_readings.ts'
import { findSearchResults } from './search_results.ts'
import { textWithoutButtons, titleOf, titles } from './title_of_page.ts'
import { WholeArticle } from './whole_article.ts'

installedHost()?.register({
  id: 'browser_readability_extractor',
  commands: { extract, searchResults: findSearchResults },
})

/**
 * Works on a copy: the library takes a document apart to find the article in it. `asShown` gives it in the language in which
 * somebody reads the page, not in its own.
 */
async function extract(manner: { readonly asShown?: boolean; readonly hasFrames?: boolean } | null) {
  await articleStands()
  const copy = document.cloneNode(true) as Document
  uncoverForms(copy)
  const translate = restoreOriginals(document, copy)
  const translatedTitle = manner?.asShown && translate && translateWithTitle(copy, translate)
  const isReaderable = isProbablyReaderable(document, manner?.hasFrames ? { visibilityChecker: isShown } : {})
  // What the person reads stands in a frame, and here maybe what is hidden as long as they do.
  if (manner?.hasFrames && !isReaderable) leaveUnseen(document, copy)
  const whole = new WholeArticle(document, copy)
  keepPictureSizes(document, copy)
  keepCode(document, copy)
  keepFormulas(copy)
  keepReadings(copy)
  const title = translatedTitle || titleOf(copy)
  const apart = whole.takeApart()
  keepMostText(apart)
  const article = new Readability<Element>(apart, {
    serializer: (node) => node as Element,
  }).parse()
  if (article?.content)
    whole.complete(article.content, (heading) => lettersOf(heading.textContent) === lettersOf(title))
  const direction = article?.dir || document.dir || document.body.dir
  // Another language may run the other way.
  if (direction && !translatedTitle) article?.content?.firstElementChild?.setAttribute('dir', direction)
  if (article?.content) repeatTitle(article.content, title)
  const blocks = article?.content ? readTextBlocks(article.content) : []
  const text = plainText(blocks)
  if (manner?.asShown) wantTranslated(`${title}\n${text}`)
  return {
    url: location.href,
    title,
    isTranslated: !!translatedTitle,
    plainText: text,
    renderedContent: renderedText(blocks),
    isProbablyReaderable: isReaderable,
    isFrameset: document.body instanceof HTMLFrameSetElement,
    contentHtml: article?.content?.innerHTML ?? '',
    excerpt: article?.excerpt ?? '',
    siteName: article?.siteName ?? '',
    byline: article?.byline ?? '',
    lang: article?.lang ?? '',
    published: article?.publishedTime ?? '',
  }
}

const isShown = (node: Node) => node instanceof Element && node.checkVisibility()

/** Some pages stand in a form as a whole. A field called "children" would take the place of the form's own. */
function uncoverForms(page: Document): void {
  for (const field of page.querySelectorAll('button, fieldset, img, input, object, output, select, textarea'))
    for (const name of ['id', 'name'])
      if ((field.getAttribute(name) ?? '') in HTMLFormElement.prototype) field.removeAttribute(name)
}

/** Only the page's own words tell what its title is. */
function translateWithTitle(page: Document, translate: () => void): string {
  const title = titleOf(page)
  const heading = [...page.querySelectorAll(titles)].find(
    (each) => lettersOf(textWithoutButtons(each)) === lettersOf(title),
  )
  translate()
  return (heading && textWithoutButtons(heading).replace(/\s+/g, ' ').trim()) || title
}

/** Readers leave a heading out that is the title, letter by letter. */
function repeatTitle(article: Element, title: string): void {
  for (const heading of article.querySelectorAll(titles)) {
    if (lettersOf(heading.textContent) === lettersOf(title)) heading.textContent = title
  }
}
