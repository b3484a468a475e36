import { store } from '../../../platform/store.ts'
import { within } from '../../../platform/time_limit.ts'
import { printWritten } from '../print_written.ts'
import { drawText } from './draw_text.ts'
import styles from './ReaderText.module.css'
import type { ReaderBlock } from './reader_document.ts'
import { dressArticle } from './reader_look.ts'
import { readerPreferencesProvider } from './reader_records.ts'
import type { ReaderSession } from './reader_session.ts'

const imageLimitMs = 10_000
/** Sharp on paper, and not as large as cameras make them. */
const mostImageWidth = 1600

/** What somebody reads, and not the page with all that it has around it. */
export function printArticle({ article, formulas, images }: ReaderSession): Promise<void> {
  return printWritten(article.article.title, async ({ run }) => {
    const holder = document.createElement('article')
    dressArticle(holder, article, store.get(readerPreferencesProvider))
    const drawBlock = async (block: ReaderBlock) => {
      const { element } = drawText(block, { formulas })
      if (!block.imageUrl) return element
      const image = await within(imageLimitMs, drawImage(images.find(block.imageUrl), block)).catch(() => {})
      if (image) element.prepend(image)
      return element
    }
    holder.append(...(await Promise.all(article.blocks.map(drawBlock))))
    await run(writeArticle, holder.outerHTML, rulesFor(holder), article.article.url)
  })
}

async function drawImage(loading: Promise<string>, { imageWidth }: ReaderBlock): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = await loading
  await image.decode()
  const scale = Math.min(1, mostImageWidth / image.naturalWidth)
  const canvas = document.createElement('canvas')
  canvas.width = image.naturalWidth * scale
  canvas.height = image.naturalHeight * scale
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height)
  const drawn = new Image()
  drawn.src = canvas.toDataURL('image/webp', 0.9)
  drawn.width = imageWidth ?? image.naturalWidth
  return drawn
}

/** The page has none of ours. */
function rulesFor(holder: HTMLElement): string {
  const names = Object.values(styles).flatMap((names) => names?.split(' ') ?? [])
  if (holder.querySelector('.katex')) names.push('katex')
  return Array.from(document.styleSheets)
    .flatMap(({ cssRules }) => Array.from(cssRules, ({ cssText }) => cssText))
    .filter((rule) => names.some((name) => rule.includes(`.${name}`)))
    .join('\n')
}

/** Runs in the unseen page. */
function writeArticle(article: string, rules: string, url: string): void {
  const sheet = document.createElement('style')
  // The engine would write the address of this page below.
  sheet.textContent = `${rules}
    @page {
      margin: 18mm 16mm;
      font: 8pt system-ui, sans-serif;
      @bottom-left { content: ${JSON.stringify(url)}; overflow: hidden; white-space: nowrap }
      @bottom-right { content: counter(page) " / " counter(pages) }
    }
    :root { --font: system-ui, sans-serif }
    article { font-size: 12pt !important }
    article > * { margin-block-end: 0.8em; orphans: 2; widows: 2 }
    article > [data-kind="heading"] { break-after: avoid }
    article > * > img:first-child { max-width: 100%; max-height: 80vh; object-fit: contain; break-inside: avoid }`
  document.head.append(sheet)
  document.body.innerHTML = article
}
