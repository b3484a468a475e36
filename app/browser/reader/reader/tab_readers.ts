import { atom } from 'jotai'
import { loadFormulaDrawing } from '../../../design/formulas/formula_drawing.ts'
import { StateError } from '../../../platform/state_error.ts'
import { store } from '../../../platform/store.ts'
import { within } from '../../../userscripts/runtime/time_limit.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import type { PageArticle } from '../page_article.ts'
import { buildReaderDocument } from './build_reader_document.ts'
import { loadReaderPreferences } from './reader_records.ts'
import { ReaderSession } from './reader_session.ts'

const sessions = atom<ReadonlyMap<string, ReaderSession>>(new Map())
/** The open readers by their tabs. */
export const readerSessionsProvider = atom((get) => get(sessions))

const mountLimitMs = 15_000

/** What a tab shows now, for as long as it does. */
const documents = new WeakMap<BrowserTabRuntime, object>()

function currentDocument(tab: BrowserTabRuntime): () => boolean {
  const document = documents.getOrInsertComputed(tab, () => ({}))
  const isWanted = tab.navigation.newWish()
  return () => isWanted() && documents.get(tab) === document
}

const openings = new Map<BrowserTabRuntime, Promise<void>>()

/** Fails when there is no article, or the tab has gone elsewhere meanwhile. */
export function openReader(tab: BrowserTabRuntime, extract: () => Promise<PageArticle>): Promise<void> {
  if (store.get(sessions).has(tab.id)) return Promise.resolve()
  const opening = openings.get(tab) ?? open(tab, extract).finally(() => openings.delete(tab))
  openings.set(tab, opening)
  return opening
}

async function open(tab: BrowserTabRuntime, extract: () => Promise<PageArticle>): Promise<void> {
  const isCurrent = currentDocument(tab)
  const ensureCurrent = () => {
    if (!isCurrent()) throw new StateError('The reader document is no longer available.')
  }
  const [article] = await Promise.all([extract(), loadReaderPreferences()])
  const formulas = /<math\b/i.test(article.contentHtml) ? await loadFormulaDrawing() : undefined
  ensureCurrent()
  const document = buildReaderDocument(article, formulas?.canRead)
  const session = new ReaderSession(tab, document, formulas, () => close(tab, session))
  store.set(sessions, (open) => new Map(open).set(tab.id, session))
  // One that nobody looks at is shown once its tab is.
  if (!tab.isPageShown) return
  try {
    const isMounted = await within(mountLimitMs, session.mounted.promise)
    if (!isMounted) throw new StateError('The reader presentation did not mount.')
    ensureCurrent()
  } catch (error) {
    close(tab, session)
    throw error
  }
}

function close(tab: BrowserTabRuntime, session = store.get(sessions).get(tab.id)): void {
  if (!session || store.get(sessions).get(tab.id) !== session) return
  session.end()
  store.set(sessions, (open) => {
    const others = new Map(open)
    others.delete(tab.id)
    return others
  })
  const { page } = tab
  if (!page) return
  page.standIn = undefined
  // Whoever types elsewhere goes on there.
  if (tab.isPageShown && !document.activeElement?.matches('input, textarea')) page.focus()
}

addTabPageService((tab) => {
  // A tab that wakes up shows the same page once more, and its reader stays.
  let isWaking = store.get(sessions).has(tab.id)
  let path: string | undefined
  const leave = () => {
    documents.set(tab, {})
    close(tab)
  }
  tab.lifetime.addEventListener('abort', () => close(tab), { once: true })
  return {
    onPageCommitVisible(_, url) {
      path = pathOf(url)
      if (!isWaking) leave()
      isWaking = false
    },
    // Many pages change without another document.
    onUpdateVisitedHistory(_, url) {
      const before = path
      path = pathOf(url)
      if (before !== undefined && before !== path) leave()
    },
  }
})

function pathOf(url: string | undefined): string | undefined {
  return url?.split('#', 1)[0]
}
