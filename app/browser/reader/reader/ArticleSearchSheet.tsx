import { useAtomValue } from 'jotai'
import { useDeferredValue, useLayoutEffect, useMemo, useRef } from 'react'
import { GlassSearchField } from '../../../design/controls/GlassSearchField.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './ArticleSearchSheet.module.css'
import { findMatches } from './draw_text.ts'
import { ReaderEntryList } from './ReaderContentsPanel.tsx'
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
  const { text } = session.article
  const matches = useMemo(
    () =>
      findMatches(text, searched)
        .slice(0, mostListed)
        .map((offset) => ({
          offset,
          text: text.slice(
            Math.max(offset - charactersBefore, 0),
            offset + searched.length + charactersAfter,
          ),
        })),
    [text, searched],
  )
  return (
    <div className={styles.sheet}>
      <GlassSearchField
        ref={input}
        placeholder={texts.search}
        value={query}
        autoFocus
        inputKey="reader-search-input"
        onChanged={(typed) => session.update({ query: typed })}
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
