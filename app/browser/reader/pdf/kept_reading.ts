import { storeBeforeClosing } from '../../../platform/late_storage.ts'
import { decodePageState, encodePageState } from '../../pages/lifecycle/kept_content.ts'
import { keepLeftPage } from '../../pages/lifecycle/page_lifecycle.ts'
import { pageStateClient } from '../../pages/lifecycle/page_state_client.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { surfaceUrl } from '../../tabs/tab_state.ts'
import type { PdfDocument, PdfPlace } from './pdf_document.ts'
import type { PdfEntry } from './pdf_entries.ts'
import { isSecret } from './pdf_fields.ts'

interface KeptReading {
  readonly url: string
  readonly place: PdfPlace
  readonly entries?: readonly PdfEntry[]
}

const keptAfterMs = 1000

/** How the tab's document was left before the browser ended. */
export async function readKept(tabId: string, url: string) {
  const { state, kept } = await readStored(tabId)
  const left = state && decodePageState(state).left?.findLast((page) => page.url === url)
  const found = kept?.url === url ? kept : (left?.kept as KeptReading | undefined)
  return found && { place: found.place, entries: found.entries ?? [] }
}

/** Of the document that is open now, what has changed since it was last stored. */
let storeLatest: () => unknown = () => {}
storeBeforeClosing(async () => storeLatest())

/** For the next start, until the answer is called. */
export function keepReading(tab: BrowserTabRuntime, document: PdfDocument, pages: HTMLElement): () => void {
  const url = surfaceUrl(tab.state)
  let timer: ReturnType<typeof setTimeout> | undefined
  const keep = () => {
    clearTimeout(timer)
    timer = undefined
    const { place } = document
    const entries = document.entries.filter((entry) => !isSecret(entry))
    if (tab.lifetime.aborted) return
    const kept = { url, place, entries }
    const step = tab.state.history.entries.findIndex((entry) => entry.url === url)
    if (entries.length > 0) keepLeftPage(tab, { place: step, url, documents: [], kept })
    return store(tab.id, kept)
  }
  storeLatest = keep
  const keepSoon = () => {
    timer ??= setTimeout(() => void keep(), keptAfterMs)
  }
  // The same document may have been read elsewhere before.
  keepSoon()
  const ending = new AbortController()
  for (const type of ['scroll', 'fit', 'input', 'change', 'click', 'mark'])
    pages.addEventListener(type, keepSoon, { passive: true, signal: ending.signal })
  return () => {
    ending.abort()
    if (storeLatest === keep) storeLatest = () => {}
    if (timer !== undefined) void keep()
  }
}

/** Beside what the web page behind it has left: who goes back to that one finds it as it was. */
async function store(tabId: string, kept: KeptReading): Promise<void> {
  const { state } = await readStored(tabId)
  const content = state ? decodePageState(state) : { documents: [] }
  await pageStateClient.persist(tabId, encodePageState(state?.sourceUrl ?? kept.url, { ...content, kept }))
}

/** What can't be read is as good as gone: the document opens all the same. */
async function readStored(tabId: string) {
  const read = await pageStateClient.get(tabId)
  const state = read.outcome === 'success' ? read.value : undefined
  try {
    const content = state && JSON.parse(new TextDecoder().decode(state.stateBytes))
    return { state, kept: (content as { kept?: KeptReading } | undefined)?.kept }
  } catch {
    return {}
  }
}
