import type { WritableDb } from '../../runtime/database.ts'
import { isOfBuiltInBook } from '../books/built_in_book.ts'
import { readBuiltInBooks } from '../books/read_books.ts'
import { unitOfCard } from '../books/unit_of_card.ts'
import { storeContent } from '../store/paths.ts'

interface EmptyChapter {
  readonly id: string
  readonly title: string
  readonly book_id: string
}

/** A chapter whose text was damaged gets it again from the book that comes with the browser. */
export function refillChapters(db: WritableDb): Promise<void> | undefined {
  const empty = db.all<EmptyChapter>(
    `SELECT id, title, book_id FROM learning_unit JOIN learning_book USING (notebook_id)
      WHERE content IS NULL AND ${isOfBuiltInBook}`,
  )
  return empty.length > 0 ? refill(db, empty) : undefined
}

async function refill(db: WritableDb, empty: readonly EmptyChapter[]): Promise<void> {
  const books = await readBuiltInBooks()
  for (const { id, title, book_id } of empty) {
    const card = books.find((book) => book.id === book_id)?.cards.find((each) => each.title === title)
    if (card) storeContent(db, id, unitOfCard(card), false)
  }
}
