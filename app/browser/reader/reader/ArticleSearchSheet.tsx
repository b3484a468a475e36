import { useAtomValue } from 'jotai'
import { useDeferredValue, useLayoutEffect, useMemo, useRef } from 'react'
import { SearchedText } from '../../../../protocol/searched_text.ts'
import { GlassSearchField } from '../../../design/controls/GlassSearchField.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { noteSearch } from '../../find/latest_searches.ts'
import styles from './ArticleSearchSheet.module.css'
import { ReaderEntryList } from './ReaderContentsPanel.tsx'
import type { ReaderBlock } from './reader_document.ts'
import type { ReaderSession } from './reader_session.ts'

/** Some words before a match say where it is, and more behind it. */
const charactersBefore = 15
const charactersAfter = 40
/** Nobody reads a longer list. */
const mostListed = 500

export function ArticleSearchSheet({ session }: { readonly session: ReaderSession }) {
  const texts = useTexts().browser.reader
  const dismiss = useDismissEnclosingSheet()
  const { query } = useAtomValue(session.stateProvider)
  const searched = useDeferredValue(query)
  const input = useRef<HTMLInputElement>(null)
  // What was searched for last gives way to the next words.
  useLayoutEffect(() => input.current?.select(), [])
  const search = (typed: string) => {
    noteSearch(typed.trim(), { before: query.trim(), isPrivate: session.tab.isPrivate })
    session.update({ query: typed })
  }
  const { blocks } = session.article
  const matches = useMemo(() => (searched ? findInBlocks(blocks, searched) : []), [blocks, searched])
  return (
    <div className={styles.sheet}>
      <GlassSearchField
        ref={input}
        placeholder={texts.search}
        value={query}
        autoFocus
        inputKey="reader-search-input"
        onChanged={search}
        onCancel={() => void dismiss()}
      />
      <div className={styles.matches} data-testid="reader-search-matches">
        {searched !== '' && (
          <ReaderEntryList
            entries={matches}
            emptyText={texts.noMatches}
            onSelected={(offset) => void dismiss().then(() => session.goTo(offset))}
          />
        )}
      </div>
    </div>
  )
}

function findInBlocks(blocks: readonly ReaderBlock[], query: string) {
  const found = blocks.flatMap(({ text, offset }) =>
    new SearchedText(text).find(query).map(({ start, end }) => ({
      offset: offset + start,
      text: text.slice(Math.max(start - charactersBefore, 0), end + charactersAfter),
    })),
  )
  return found.slice(0, mostListed)
}
