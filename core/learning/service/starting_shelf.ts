import type { Database } from '../../runtime/database.ts'
import { readBuiltInBooks } from '../books/read_books.ts'
import { addBuiltInBook } from './notebook_from_book.ts'

const startingBooks = 2
const mark = 'learningShelf'

/** Whoever comes for the first time finds two books. Once deleted, they don't come back. */
export async function ensureStartingShelf(db: Database): Promise<readonly string[]> {
  const sql = 'SELECT value FROM installation WHERE name = ?'
  if (db.get(sql, mark)) return []
  const books = await readBuiltInBooks()
  return db.transaction(() => {
    // Whoever has asked at the same time was faster.
    if (db.get(sql, mark)) return []
    db.run("INSERT INTO installation (name, value) VALUES (?, '1')", mark)
    return books.slice(0, startingBooks).map((book) => addBuiltInBook(db, book))
  })
}
