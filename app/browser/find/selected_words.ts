import { typedLetters } from '../../../protocol/searched_text.ts'
import { store } from '../../platform/store.ts'
import { within } from '../../platform/time_limit.ts'
import type { SearchedContent } from '../reader/presentation/presentation.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'

/** A page that hangs doesn't say what is selected in it. */
const answersWithinMs = 500
/** What may still be selected in a tab although the person has chosen other words since: it was looked for, or found. */
const usedWords = new Map<string, Set<string>>()

/** What a search in this content begins with: words that the person has selected there since the last one, or none. */
export async function wordsSelectedIn(content: SearchedContent | undefined, tabId: string): Promise<string> {
  const words = content ? await within(answersWithinMs, content.selectedWords()).catch(() => '') : ''
  return usedWords.get(tabId)?.has(typedLetters(words)) ? '' : words
}

export function noteUsed(tabId: string, words: string): void {
  usedWords.getOrInsertComputed(tabId, () => new Set()).add(typedLetters(words))
}

/** In a document. Pages tell of theirs. */
globalThis.addEventListener?.('pointerdown', ({ target }) => {
  const isInDocument = target instanceof Element && target.closest('.pdf-pages')
  if (isInDocument) usedWords.delete(store.get(activeTabIdProvider) ?? '')
})

addTabPageService((tab) => {
  const forget = () => void usedWords.delete(tab.id)
  tab.lifetime.addEventListener('abort', forget, { once: true })
  return { onWebViewCreated: (view) => view.onPageMessage('pointer', forget) }
})
