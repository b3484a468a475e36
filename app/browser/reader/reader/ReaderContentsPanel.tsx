import { useAtomValue } from 'jotai'
import { useState } from 'react'
import { SegmentedPager } from '../../../design/controls/SegmentedPager.tsx'
import { SegmentedTabStrip } from '../../../design/controls/SegmentedTabStrip.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './ReaderContentsPanel.module.css'
import type { ReaderSession } from './reader_session.ts'
import { readerQuoteAt } from './reading_place.ts'

/** The chapters of an article, and the person's bookmarks in it. */
export function ReaderContentsPanel({ session }: { readonly session: ReaderSession }) {
  const texts = useTexts().browser.reader
  const dismiss = useDismissEnclosingSheet()
  const [selectedIndex, setSelectedIndex] = useState(0)
  const { bookmarks } = useAtomValue(session.recordProvider)
  const goTo = (offset: number) => void dismiss().then(() => session.goTo(offset))
  const marked = bookmarks.map((entry) => {
    const offset = session.placeOf(entry)
    const { text, article } = session.article
    return { offset, text: article.isTranslated ? readerQuoteAt(text, offset).quote : entry.quote }
  })
  const lists = [
    { key: 'reader-headings', label: texts.headings, entries: session.headings, empty: texts.emptyOutline },
    { key: 'reader-bookmarks', label: texts.bookmarks, entries: marked, empty: texts.emptyBookmarks },
  ]
  return (
    <div className={styles.panel}>
      <SegmentedTabStrip
        segments={lists.map(({ key, label }) => ({ key: `${key}-tab`, label }))}
        selectedIndex={selectedIndex}
        onChanged={setSelectedIndex}
        label={texts.outline}
      />
      <SegmentedPager
        className={styles.pager ?? ''}
        selectedIndex={selectedIndex}
        onChanged={setSelectedIndex}
        pages={lists.map(({ key, entries, empty }) => ({
          key,
          content: <ReaderEntryList entries={entries} emptyText={empty} onSelected={goTo} />,
        }))}
      />
    </div>
  )
}

interface ReaderEntryListProps {
  readonly entries: readonly { readonly offset: number; readonly text: string }[]
  readonly emptyText: string
  readonly onSelected: (offset: number) => void
}

export function ReaderEntryList({ entries, emptyText, onSelected }: ReaderEntryListProps) {
  if (entries.length === 0) return <p className={styles.empty}>{emptyText}</p>
  return (
    <ul className={styles.list}>
      {entries.map(({ offset, text }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two bookmarks may stand at one place
        <li key={`${offset} ${index}`}>
          <PressableBox className={styles.entry} borderRadius={12} onTap={() => onSelected(offset)}>
            <span>{text}</span>
          </PressableBox>
        </li>
      ))}
    </ul>
  )
}
