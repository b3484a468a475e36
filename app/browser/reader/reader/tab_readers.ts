import { atom } from 'jotai'
import { loadFormulaDrawing } from '../../../design/formulas/formula_drawing.ts'
import { StateError } from '../../../platform/state_error.ts'
import { store } from '../../../platform/store.ts'
import { within } from '../../../platform/time_limit.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { surfaceUrl } from '../../tabs/tab_state.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import type { ExtractText, PageArticle } from '../page_article.ts'
import { presentationProvider } from '../presentation/presentation.ts'
import { buildReaderDocument } from './build_reader_document.ts'
import { articleAddress, loadReaderPreferences } from './reader_records.ts'
import { ReaderSession } from './reader_session.ts'

const sessions = atom<ReadonlyMap<string, ReaderSession>>(new Map())
/** The open readers by their tabs. */
export const readerSessionsProvider = atom((get) => get(sessions))

const opening = atom<ReadonlySet<string>>(new Set<string>())
/** Tabs whose articles are being read. */
export const openingReadersProvider = atom((get) => get(opening))

/** How each reader gets the text that its page shows by now. */
const rereadings = new WeakMap<ReaderSession, () => Promise<void>>()
/** Those under way. */
const rereading = new Map<() => Promise<void>, { isStale: boolean; ended: Promise<void> }>()

/** Tabs whose pages have changed while no reader was there yet to take it. */
const changedBefore = new Set<string>()

const mountLimitMs = 15_000
const nextPageLimitMs = 1000

/** Whether the tab shows what it shows now, and nobody wants anything else of it. */
function followDocument(tab: BrowserTabRuntime): () => boolean {
  const path = pathOf(tab)
  const isWanted = tab.navigation.newWish()
  return () => isWanted() && pathOf(tab) === path
}

/** The person has gone on to another page before the article was there. */
export class ArticleGoneError extends StateError {
  constructor() {
    super('The reader document is no longer available.')
  }
}

const lastOpenings = new WeakMap<BrowserTabRuntime, Promise<void>>()

/** One after the other for each tab. Fails when there is no article. */
export function openReader(tab: BrowserTabRuntime, extract: ExtractText): Promise<void> {
  const isCurrent = followDocument(tab)
  const work = (lastOpenings.get(tab) ?? Promise.resolve()).then(() => open(tab, extract, isCurrent))
  const last = work.catch(() => {})
  lastOpenings.set(tab, last)
  store.set(opening, (tabs) => new Set(tabs).add(tab.id))
  void last.then(() => {
    if (lastOpenings.get(tab) === last) store.set(opening, (tabs) => tabs.difference(new Set([tab.id])))
  })
  return work
}

async function open(tab: BrowserTabRuntime, extract: ExtractText, isCurrent: () => boolean): Promise<void> {
  const ensureCurrent = () => {
    if (!isCurrent()) throw new ArticleGoneError()
  }
  ensureCurrent()
  if (store.get(sessions).has(tab.id)) return
  const read = async () => {
    changedBefore.delete(tab.id)
    const shown = await extract({ asShown: true })
    return { shown, original: shown.isTranslated ? await extract() : shown }
  }
  const reading = Promise.all([read(), loadReaderPreferences()])
  // A page that is left meanwhile fails in many ways.
  const [{ shown, original }] = await reading.catch(async (error) => {
    await untilKnown(tab, isCurrent)
    ensureCurrent()
    throw error
  })
  const formulas = /<math\b/i.test(original.contentHtml) ? await loadFormulaDrawing() : undefined
  ensureCurrent()
  const build = (article: PageArticle) => buildReaderDocument(article, formulas?.canRead)
  const session = new ReaderSession(tab, build(original), formulas, () => close(tab, session))
  if (shown.isTranslated) session.takeArticle(build(shown))
  rereadings.set(session, async () => {
    const article = await extract({ asShown: true })
    if (!session.lifetime.aborted) session.takeArticle(build(article))
  })
  store.set(sessions, (open) => new Map(open).set(tab.id, session))
  if (changedBefore.has(tab.id)) void readAnew(tab.id)
  if (tab.page) tab.page.standIn = session
  closeWhenLeft(tab, session)
  // One that nobody looks at is shown once its tab is.
  if (!tab.isPageShown) return
  try {
    const isMounted = await within(mountLimitMs, session.mounted.promise)
    if (!isMounted) throw new ArticleGoneError()
  } catch (error) {
    close(tab, session)
    throw error
  }
}

/** The tab's page says the same in other words. Resolves when its reader does too. */
export async function readAnew(tabId: string): Promise<void> {
  const session = store.get(sessions).get(tabId)
  const read = session && rereadings.get(session)
  if (!read) return void changedBefore.add(tabId)
  const known = rereading.get(read)
  if (known) {
    known.isStale = true
    return known.ended
  }
  const work = { isStale: true, ended: Promise.resolve() }
  rereading.set(read, work)
  const readUntilFresh = async () => {
    while (work.isStale) {
      work.isStale = false
      // A page that has gone leaves its reader as it is.
      await read().catch(() => {})
    }
    rereading.delete(read)
  }
  work.ended = readUntilFresh()
  return work.ended
}

/** The next page has a name only once it is there, which is later than the end of the one before it. */
async function untilKnown(tab: BrowserTabRuntime, isCurrent: () => boolean): Promise<void> {
  const known = Promise.withResolvers<void>()
  const look = () => {
    if (!tab.state.isLoading || !isCurrent()) known.resolve()
  }
  const unfollow = store.sub(tab.stateProvider, look)
  look()
  await within(nextPageLimitMs, known.promise).catch(() => {})
  unfollow()
}

/** Many pages become another one without another document. */
function closeWhenLeft(tab: BrowserTabRuntime, session: ReaderSession): void {
  const path = pathOf(tab)
  const unfollow = store.sub(tab.stateProvider, () => {
    if (pathOf(tab) !== path) close(tab, session)
  })
  session.lifetime.addEventListener('abort', unfollow)
  tab.lifetime.addEventListener('abort', () => close(tab, session), { signal: session.lifetime })
}

function close(tab: BrowserTabRuntime, session = store.get(sessions).get(tab.id)): void {
  if (!session || store.get(sessions).get(tab.id) !== session) return
  session.end()
  store.set(sessions, (open) => {
    const others = new Map(open)
    others.delete(tab.id)
    return others
  })
  if (tab.page) tab.page.standIn = undefined
  const isInFront = store.get(activeTabIdProvider) === tab.id
  // Whoever types elsewhere goes on there.
  if (isInFront && !document.activeElement?.matches('input, textarea')) {
    store.get(presentationProvider).focus?.()
  }
}

addTabPageService((tab) => {
  // A tab that wakes up shows the same page once more, and its reader stays.
  let isWaking = store.get(sessions).has(tab.id)
  return {
    onWebViewCreated(view) {
      view.standIn = store.get(sessions).get(tab.id)
    },
    onPageCommitVisible() {
      if (!isWaking) close(tab)
      isWaking = false
    },
  }
})

/** A place within the document makes no other one of it. */
function pathOf({ state }: BrowserTabRuntime): string | undefined {
  return articleAddress(surfaceUrl(state))
}
