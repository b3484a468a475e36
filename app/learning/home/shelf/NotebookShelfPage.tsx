import { useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { GlassSearchField } from '../../../design/controls/GlassSearchField.tsx'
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
            return (
              <div className={styles.grid} data-testid="notebook-shelf">
                {shown.map((notebook) => (
                  <ShelfNotebookCard key={notebook.id} notebook={notebook} />
                ))}
              </div>
            )
          }}
        </LearningAsyncView>
      </div>
    </HomePageFrame>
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
