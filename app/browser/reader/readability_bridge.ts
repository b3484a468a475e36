import type { FramedText } from '../../../protocol/framed_text.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { StateError } from '../../platform/state_error.ts'
import { TimeLimitError, within } from '../../platform/time_limit.ts'
import { userScriptControllerState } from '../../userscripts/runtime/controller_state.ts'
import { installedSnapshot } from '../../userscripts/runtime/injection_snapshot.ts'
import { JsonFields } from '../../userscripts/runtime/json_fields.ts'
import { assemblePagePluginScript } from '../../userscripts/runtime/page_plugin_scripts.ts'
import { runPagePluginCommand } from '../../userscripts/runtime/plugin_commands.ts'
import { probePage } from '../../userscripts/runtime/probe_page.ts'
import type { ScriptedPage } from '../../userscripts/runtime/scripted_page.ts'
import type { ExtractionManner, PageArticle } from './page_article.ts'

const plugin = 'browser_readability_extractor'
const limitMs = 10_000

/** What the tab knows of its page, for what the page does not tell. */
interface KnownPage {
  readonly url: string
  readonly title: string
}

/** Fails with a message for the person. */
export async function extractReadableArticle(
  page: ScriptedPage,
  known: KnownPage,
  { asShown = false, isWhole = false }: ExtractionManner = {},
): Promise<PageArticle> {
  await waitForReadablePage(page, Date.now() + limitMs)
  const framed = await readFrames(page, asShown)
  const result = await runPagePluginCommand(page, {
    plugin,
    command: 'extract',
    arguments: { asShown, hasFrames: framed.length > 0 },
  })
  if (!result.ok) {
    const reason = `${result.code} ${result.message}`
    throw new StateError(pair('暂时无法读取网页正文：', 'Could not read the article: ') + reason)
  }
  if (typeof result.value !== 'object' || result.value === null || Array.isArray(result.value)) {
    throw new StateError(currentTranslations().browser.workspace.articleExtraction.invalidResult)
  }
  return readArticle(withFrames(result.value as FoundArticle, framed, isWhole), known)
}

async function readFrames(page: ScriptedPage, asShown: boolean): Promise<readonly FramedText[]> {
  const frames = await page.readFramedTexts(asShown)
  const texts = frames.map(async (frame) => {
    if (!('pdfFrameId' in frame)) return frame
    const { readFramedPdf } = await import('./framed_pdf.ts')
    return readFramedPdf(page, frame)
  })
  return (await Promise.all(texts)).filter((text) => text !== undefined)
}

type FoundArticle = {
  readonly isProbablyReaderable?: boolean
  /** It only divides the window, and its title is for all that stands there. */
  readonly isFrameset?: boolean
} & Partial<FramedText>

/** In some pages, such as those for mail, a frame holds what the person reads. */
function withFrames(page: FoundArticle, framed: readonly FramedText[], isWhole: boolean): FoundArticle {
  const read = framed.filter(({ isArticle }) => isWhole || isArticle || !page.isProbablyReaderable)
  if (read.length === 0) return page
  const join = (key: 'plainText' | 'renderedContent' | 'contentHtml', between: string) =>
    [page, ...read]
      .filter(({ plainText }) => plainText)
      .map((part) => part[key])
      .join(between)
  return {
    ...page,
    // Nobody would find a letter again under the name of the inbox, nor a whole site under that of its menu.
    title: (!page.plainText && !page.isFrameset && read[0]?.title) || page.title,
    plainText: join('plainText', '\n'),
    renderedContent: join('renderedContent', '\n\n'),
    contentHtml: join('contentHtml', '\n'),
  }
}

export function readArticle(value: object, known: KnownPage): PageArticle {
  const fields = new JsonFields(value)
  const text = (key: string, otherwise = '') => (fields.optionalText(key) ?? otherwise).trim()
  const article = {
    url: text('url', known.url),
    title: text('title', known.title),
    plainText: text('plainText'),
    renderedContent: text('renderedContent'),
    contentHtml: text('contentHtml'),
    excerpt: text('excerpt'),
    siteName: text('siteName'),
    byline: text('byline'),
    lang: text('lang'),
    published: text('published'),
  }
  if ((value as { isProbablyReaderable?: unknown }).isProbablyReaderable !== true && !article.plainText) {
    throw new StateError(currentTranslations().browser.workspace.articleExtraction.notReadable)
  }
  if (!article.url || !article.plainText || !article.renderedContent) {
    throw new StateError(currentTranslations().browser.workspace.articleExtraction.emptyContent)
  }
  const isTranslated = (value as { isTranslated?: unknown }).isTranslated === true
  return { ...article, title: article.title || article.url, ...(isTranslated && { isTranslated }) }
}

/** Waits until the page shows a document of its own with the extractor in it. */
async function waitForReadablePage(page: ScriptedPage, deadlineMs: number): Promise<void> {
  const state = userScriptControllerState(page)
  const wait = async (work: Promise<unknown>, problem: string) => {
    try {
      await within(deadlineMs - Date.now(), work)
    } catch (error) {
      if (!(error instanceof TimeLimitError)) throw error
      throw new TimeLimitError(`${problem}: ${state.describe()}`)
    }
    if (state.detached) throw new StateError('Page controller detached while waiting for document')
  }
  for (;;) {
    const { changed } = state
    if (!state.isPluginReady(plugin)) {
      await wait(Promise.race([probePage(page), changed]), 'Page plugin probe did not finish')
    }
    while (!state.isPluginReady(plugin)) await wait(state.changed, 'Page plugin did not become ready')
    const url = page.getUrl()
    if (url && url !== 'about:blank') return
    await wait(changed, 'Page shows no document')
  }
}

/** The extractor alone, as one text for another place than a page view. */
export function readerExtractorScript(): string {
  const { host, plugins } = installedSnapshot().bundle
  const extractor = plugins.find(({ id, enabled }) => id === plugin && enabled)
  if (!extractor) throw new StateError('The reader extractor is unavailable.')
  const script = assemblePagePluginScript({ host, plugins: [extractor] }, 'documentStart')
  return `${script}${extractor.commands ?? ''}\n`
}
