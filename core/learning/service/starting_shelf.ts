import type { Database } from '../../runtime/database.ts'
import { endFirstTime, isFirstTime } from '../../runtime/first_time.ts'
import { readBuiltInBooks } from '../books/read_books.ts'
import { subscriptions } from './book_label.ts'
import { addBuiltInBook } from './notebook_from_book.ts'

const startingBooks = 2

/** Whoever comes for the first time finds two books. Once deleted, they don't come back. */
export async function ensureStartingShelf(db: Database): Promise<readonly string[]> {
  if (!isFirstTime(db, 'learningShelf')) return []
  const books = await readBuiltInBooks()
  return db.transaction(() => {
    // Whoever has asked at the same time was faster.
    if (!isFirstTime(db, 'learningShelf')) return []
    endFirstTime(db, 'learningShelf')
    const known = subscriptions(db)
    const missing = books.slice(0, startingBooks).filter(({ id }) => !known.has(id))
    return missing.map((book) => addBuiltInBook(db, book))
  })
}
