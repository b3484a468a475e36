import { useState } from 'react'
import type { NotebookSummary } from '../../../../protocol/learning/service.ts'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { GlassSearchField } from '../../../design/controls/GlassSearchField.tsx'
import { RowsToCome } from '../../../design/motion/components/RowsToCome.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { LearningAsyncView } from '../../kit/LearningAsyncView.tsx'
import { LearningPageHeader } from '../../kit/LearningPageHeader.tsx'
import { notebookShelfListProvider } from '../../study_reads.ts'
import { HomePageFrame } from '../HomePageFrame.tsx'
import { newNotebook } from '../open_text_form.tsx'
import styles from './NotebookShelfPage.module.css'
import { ShelfNotebookCard } from './ShelfNotebookCard.tsx'

/** All notebooks, as books. */
export function NotebookShelfPage() {
  const texts = useTexts().learningHome.shelf
  const [query, setQuery] = useState('')
  return (
    <HomePageFrame>
      <div className={styles.page}>
        <LearningPageHeader title={texts.slogan} />
        <GlassSearchField
          placeholder={texts.search}
          value={query}
          onChanged={setQuery}
          onCancel={query ? () => setQuery('') : undefined}
          inputKey="search-shelf"
        />
        <LearningAsyncView provider={notebookShelfListProvider}>
          {(notebooks) => {
            const shown = notebooks.filter(({ title }) => title.includes(query))
            if (shown.length === 0) return <EmptyShelf isSearching={query !== ''} />
            return <Shelf notebooks={shown} />
          }}
        </LearningAsyncView>
      </div>
    </HomePageFrame>
  )
}

/** More than fit into a large window. */
const builtAtFirst = 12

function Shelf({ notebooks }: { readonly notebooks: readonly NotebookSummary[] }) {
  const [builtCount, setBuiltCount] = useState(builtAtFirst)
  return (
    <div data-testid="notebook-shelf">
      <div className={styles.grid}>
        {notebooks.slice(0, builtCount).map((notebook) => (
          <ShelfNotebookCard key={notebook.id} notebook={notebook} />
        ))}
      </div>
      {builtCount < notebooks.length && (
        <RowsToCome builtCount={builtCount} count={notebooks.length} onNear={setBuiltCount} />
      )}
    </div>
  )
}

function EmptyShelf({ isSearching }: { readonly isSearching: boolean }) {
  const { shelf: texts, newNotebook: newLabel } = useTexts().learningHome
  return (
    <div className={styles.empty} data-testid="empty-shelf">
      <LearningPageHeader
        title={isSearching ? texts.noMatch : texts.emptyTitle}
        subtitle={isSearching ? texts.tryAnother : texts.emptyLine}
      />
      {!isSearching && (
        <GlassActionButton label={newLabel} background="var(--action)" onPressed={newNotebook} />
      )}
    </div>
  )
}
