import { isProbablyReaderable } from '@mozilla/readability'
import type { FramedText } from '../../protocol/framed_text.ts'
import { leaveUnseen } from './framed_text/leave_unseen.ts'
import { Reach } from './framed_text/reach.ts'
import { restoreOriginals, wantTranslated } from './original_text.ts'
import { articleStands } from './plugins/browser_readability_extractor/article_stands.ts'
import {
  plainText,
  readTextBlocks,
  renderedText,
} from './plugins/browser_readability_extractor/article_text.ts'
import { keepFormulas } from './plugins/browser_readability_extractor/keep_formulas.ts'
import { titleOf } from './plugins/browser_readability_extractor/title_of_page.ts'
import { world } from './world.ts'

/** Smaller ones only count visitors. */
const smallestFrame = { width: 40, height: 12 }

/** Put into a frame only when somebody reads the text of its page, and into what holds the frame. */
world.answer('showsFrame', (value) =>
  new Reach().has((value as { readonly element: Element }).element, smallestFrame),
)

const unread = `audio, button, canvas, embed, frame, iframe, input, link, meta, noscript, object, script, select, style, svg,
  template, textarea, video`

/** All that a person sees there: no menu of a site stands around it. */
world.answer('readFramedText', async (asShown): Promise<FramedText> => {
  await articleStands()
  const copy = document.cloneNode(true) as Document
  const translate = restoreOriginals(document, copy)
  if (asShown) translate?.()
  leaveUnseen(document, copy)
  const title = titleOf(copy)
  for (const element of copy.querySelectorAll(unread)) element.remove()
  keepFormulas(copy)
  // The page around has another address.
  for (const link of copy.querySelectorAll<HTMLAnchorElement>('a[href]')) link.setAttribute('href', link.href)
  for (const image of copy.querySelectorAll<HTMLImageElement>('img[src]'))
    image.setAttribute('src', image.src)
  const blocks = copy.body ? readTextBlocks(copy.body) : []
  const text = plainText(blocks)
  if (asShown) wantTranslated(text)
  return {
    title,
    plainText: text,
    renderedContent: renderedText(blocks),
    contentHtml: text && copy.body.innerHTML,
    isArticle: isProbablyReaderable(document),
  }
})
