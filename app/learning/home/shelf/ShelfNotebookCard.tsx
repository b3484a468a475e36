import { useAtomValue } from 'jotai'
import type { NotebookSummary } from '../../../../protocol/learning/service.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { BookCoverArt } from '../../kit/covers/BookCover.tsx'
import { coverColourOf } from '../../kit/covers/cover_styles.ts'
import { heroKeyOfNotebook } from '../../kit/hero_pictures.ts'
import { LearningCardBackdrop } from '../../kit/LearningCardBackdrop.tsx'
import { LearningHeroCard } from '../../kit/LearningHeroCard.tsx'
import { learningMapPage } from '../../study_pages.tsx'
import { squareBookListProvider } from '../../study_reads.ts'
import { coverOfNotebook } from '../square/book_words.ts'
import styles from './ShelfNotebookCard.module.css'

/** A notebook whose map opens out of its cover. */
export function ShelfNotebookCard({ notebook }: { readonly notebook: NotebookSummary }) {
  const { shelf: texts, preparation: states } = useTexts().learningHome
  const { id, title, isPublicSubscription, sharedBook, materialCount, sectionCount, preparation } = notebook
  const { value: books = [] } = useAtomValue(squareBookListProvider)
  const book = books.find(({ subscribedNotebookId }) => subscribedNotebookId === id)
  const cover = coverOfNotebook(id, book)
  const origin = isPublicSubscription ? texts.fromSquare : sharedBook ? texts.shared : texts.mine
  const isWaiting = materialCount > 0 && sectionCount === 0 && preparation.tag !== 'ready'
  const state = preparation.tag === 'running' ? preparation.activity : preparation.tag
  return (
    <LearningHeroCard
      className={styles.card}
      pictureKey={heroKeyOfNotebook(id)}
      page={() => learningMapPage(id)}
      data-testid={`shelf-notebook-${id}`}
    >
      {(hero) => (
        <>
          <LearningCardBackdrop accent={coverColourOf(cover)} />
          <span className={styles.cover}>
            {hero(<BookCoverArt {...cover} title={title} edition={book?.version} width={220} height={150} />)}
          </span>
          <span className={styles.texts}>
            <small>{origin}</small>
            <strong>{title}</strong>
            <small>
              {isWaiting
                ? states[state]
                : texts.amounts({ materials: materialCount, sections: sectionCount })}
            </small>
          </span>
        </>
      )}
    </LearningHeroCard>
  )
}
