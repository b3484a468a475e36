import { atom, type Getter } from 'jotai'
import { store } from '../../../platform/store.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { surfaceUrl } from '../../tabs/tab_state.ts'
import type { PdfDocument } from './pdf_document.ts'

type Documents = ReadonlyMap<string, PdfDocument>

/** The documents of each tab, by the addresses in its history. Whoever comes back to one finds it as it was left. */
const documents = atom<ReadonlyMap<string, Documents>>(new Map())

export function pdfOf(get: Getter, tabId: string, url: string): PdfDocument | undefined {
  return get(documents).get(tabId)?.get(url)
}

/** What the tab shows now, if that is a document which it has. */
export function shownPdf(tab: BrowserTabRuntime): PdfDocument | undefined {
  return pdfOf(store.get, tab.id, surfaceUrl(tab.state))
}

/** In place of what the tab had under the address. */
export function putPdf(tab: BrowserTabRuntime, url: string, document: PdfDocument): void {
  const known = store.get(documents).get(tab.id)
  const before = known?.get(url)
  before?.end()
  change(tab.id, new Map(known).set(url, document))
  if (!known) followTab(tab)
  store.sub(document.contentProvider, () => tellTab(tab, url, document))
  tellTab(tab, url, document)
}

function change(tabId: string, changed: Documents | undefined): void {
  const all = new Map(store.get(documents))
  if (changed) all.set(tabId, changed)
  else all.delete(tabId)
  store.set(documents, all)
}

function followTab(tab: BrowserTabRuntime): void {
  const unfollow = store.sub(tab.stateProvider, () => dropLeft(tab))
  tab.lifetime.addEventListener('abort', () => {
    unfollow()
    for (const document of store.get(documents).get(tab.id)?.values() ?? []) document.end()
    change(tab.id, undefined)
  })
}

/** Nobody comes back to what the history has lost; and who leaves while a document is coming may have it loaded again. */
function dropLeft(tab: BrowserTabRuntime): void {
  const known = store.get(documents).get(tab.id) ?? new Map<string, PdfDocument>()
  const shown = surfaceUrl(tab.state)
  const left = [...known].filter(([url, document]) => {
    if (url === shown) return false
    const isAhead = !tab.state.history.entries.some((entry) => entry.url === url)
    return isAhead || (document.isComing && document.isRepeatable)
  })
  if (left.length === 0) return
  const kept = new Map(known)
  for (const [url, document] of left) {
    kept.delete(url)
    document.end()
  }
  change(tab.id, kept)
}

/** The tab's bars show how far the document has come. */
function tellTab(tab: BrowserTabRuntime, url: string, { content }: PdfDocument): void {
  if (surfaceUrl(tab.state) !== url) return
  if (content.state === 'coming')
    tab.update({ isLoading: true, progress: Math.min(Math.round((content.fraction ?? 0) * 100), 99) })
  else if (content.state !== 'asked')
    tab.update({ isLoading: false, progress: content.state === 'ready' ? 100 : 0 })
}
