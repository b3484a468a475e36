import type { Database, WritableDb } from '../../runtime/database.ts'
import type { BuiltInBook } from '../books/built_in_book.ts'
import { readBuiltInBooks } from '../books/read_books.ts'
import { addBuiltInBook } from './notebook_from_book.ts'
import { contentOfSection, readStudy, storeStudy, studiedUnitsOf } from './study_store.ts'

const startingBooks = 2
const dayMs = 86_400_000
const mark = 'learningShelf'

/** Whoever comes for the first time finds two books, begun already. Once deleted, they don't come back. */
export async function ensureStartingShelf(db: Database): Promise<readonly string[]> {
  const sql = 'SELECT value FROM installation WHERE name = ?'
  if (db.get(sql, mark)) return []
  const books = await readBuiltInBooks()
  return db.transaction(() => {
    // Whoever has asked at the same time was faster.
    if (db.get(sql, mark)) return []
    db.run("INSERT INTO installation (name, value) VALUES (?, '1')", mark)
    return books.slice(0, startingBooks).map((book, at) => addBegunBook(db, book, at === 0))
  })
}

/** The second chapter is under way, and with `hasReview` the first one is due. */
function addBegunBook(db: WritableDb, book: BuiltInBook, hasReview: boolean): string {
  const notebookId = addBuiltInBook(db, book)
  const [first, second] = studiedUnitsOf(db, notebookId)
  if (second) {
    const content = contentOfSection(db, notebookId, second.id)
    storeStudy(db, content, { ...readStudy(db, content), windowCursor: 1 })
  }
  if (first && hasReview) {
    const content = contentOfSection(db, notebookId, first.id)
    const study = readStudy(db, content)
    const points = study.points.map((point) => ({
      ...point,
      memory: { ...point.memory, reviewCount: 1, dueAtMs: Date.now() - dayMs },
    }))
    storeStudy(db, content, { ...study, points })
  }
  return notebookId
}
