import { type CSSProperties, useState } from 'react'
import type { SquareBook } from '../../../../protocol/learning/service.ts'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { GlassSearchField } from '../../../design/controls/GlassSearchField.tsx'
import { SegmentedTabStrip } from '../../../design/controls/SegmentedTabStrip.tsx'
import { Phrase } from '../../../design/pieces/Phrase.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useWidthOf } from '../../../design/use_width_of.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { BookCover } from '../../kit/covers/BookCover.tsx'
import { LearningAsyncView } from '../../kit/LearningAsyncView.tsx'
import { LearningPageHeader } from '../../kit/LearningPageHeader.tsx'
import { learningRepository } from '../../learning_repository.ts'
import { squareBookListProvider } from '../../study_reads.ts'
import { HomePageFrame } from '../HomePageFrame.tsx'
import { useBusyAction } from '../use_busy_action.ts'
import { authorOf, coverOfBook, disciplineOf } from './book_words.ts'
import styles from './CourseSquarePage.module.css'
import { openTextbooks } from './open_textbooks.tsx'

const kinds = ['all', 'curated', 'shared'] as const
type BookKind = (typeof kinds)[number]

const kindOf = ({ visibility }: SquareBook): BookKind =>
  visibility === 'officialCurated' ? 'curated' : 'shared'

/** Books to begin with: those that come with the browser, and what the person has shared. */
export function CourseSquarePage() {
  const texts = useTexts().learningHome.square
  const [kind, setKind] = useState<BookKind>('all')
  const [query, setQuery] = useState('')
  const [discipline, setDiscipline] = useState<string>()
  const isShown = (book: SquareBook) =>
    [book.title, authorOf(book), disciplineOf(book)].some((text) => text.includes(query)) &&
    (discipline === undefined || disciplineOf(book) === discipline) &&
    (kind === 'all' || kindOf(book) === kind)
  return (
    <HomePageFrame>
      <LearningAsyncView provider={squareBookListProvider}>
        {(books) => {
          const shown = books.filter(isShown)
          const disciplines = [undefined, ...new Set(books.map(disciplineOf))]
          return (
            <div className={styles.page}>
              <LearningPageHeader title={texts.title} subtitle={texts.line} />
              <GlassSearchField
                placeholder={texts.search}
                value={query}
                onChanged={setQuery}
                onCancel={query ? () => setQuery('') : undefined}
                inputKey="search-square"
              />
              <SegmentedTabStrip
                label={texts.kind}
                segments={kinds.map((kind) => ({ label: texts.kinds[kind], key: `square-${kind}` }))}
                selectedIndex={kinds.indexOf(kind)}
                onChanged={(index) => setKind(kinds[index] ?? 'all')}
              />
              <SegmentedTabStrip
                label={texts.discipline}
                segments={disciplines.map((name) => ({ label: name ?? texts.allDisciplines }))}
                selectedIndex={disciplines.indexOf(discipline)}
                onChanged={(index) => setDiscipline(disciplines[index])}
                data-testid="square-disciplines"
              />
              {shown.length === 0 && <p className={styles.empty}>{texts.noMatch}</p>}
              <BookGrid books={shown} />
            </div>
          )
        }}
      </LearningAsyncView>
    </HomePageFrame>
  )
}

/** Of the grid itself: the page has its edges besides. */
const threeColumnsFrom = 612

function BookGrid({ books }: { readonly books: readonly SquareBook[] }) {
  const [box, isWide] = useWidthOf(threeColumnsFrom)
  const columns = isWide ? 3 : 2
  return (
    <div
      ref={box}
      className={styles.grid}
      style={{ '--columns': columns } as CSSProperties}
      data-testid={`学习广场网格-${columns}`}
    >
      {books.map((book, at) => (
        <SquareBookCard key={book.id} book={book} onOpen={() => openTextbooks(books, at)} />
      ))}
    </div>
  )
}

interface SquareBookCardProps {
  readonly book: SquareBook
  readonly onOpen: () => void
}

function SquareBookCard({ book, onOpen }: SquareBookCardProps) {
  const texts = useTexts().learningHome.square
  const [isBusy, run] = useBusyAction()
  const isOnShelf = book.subscribedNotebookId !== undefined
  const addToShelf = async () => {
    if (await run(() => learningRepository.subscribeSquareBook(book.id))) onOpen()
  }
  return (
    <article className={styles.card} data-testid={`square-book-${book.slug}`}>
      <PressableBox className={styles.about} borderRadius={22} onTap={onOpen}>
        <span className={styles.facts}>
          <span>{texts.kinds[kindOf(book)]}</span>
          <span>{texts.units({ count: book.unitCount })}</span>
        </span>
        <span className={styles.cover}>
          <BookCover {...coverOfBook(book)} radius={6} width={124} height={171} />
        </span>
        <strong>
          <Phrase>{book.title}</Phrase>
        </strong>
        <span className={styles.subtitle}>
          <Phrase>{book.subtitle}</Phrase>
        </span>
        <small>{authorOf(book)}</small>
      </PressableBox>
      <GlassActionButton
        width="100%"
        height={42}
        label={isOnShelf ? texts.readOn : texts.addToShelf}
        background={isOnShelf ? 'var(--control-fill)' : 'var(--action)'}
        onPressed={isBusy ? undefined : isOnShelf ? onOpen : () => void addToShelf()}
        data-testid={`${isOnShelf ? 'read' : 'add'}-${book.slug}`}
      />
    </article>
  )
}
