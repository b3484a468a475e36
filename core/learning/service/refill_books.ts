import type { WritableDb } from '../../runtime/database.ts'
import { type BuiltInBook, isOfBuiltInBook } from '../books/built_in_book.ts'
import { readBuiltInBooks } from '../books/read_books.ts'
import { unitOfCard } from '../books/unit_of_card.ts'
import { storeContent } from '../store/paths.ts'
import { addChapters, recordBuiltInBook } from './notebook_from_book.ts'

const withoutRecord = `SELECT notebook_id FROM learning_material
  WHERE is_from_book = 1 AND notebook_id NOT IN (SELECT notebook_id FROM learning_book)`
const withoutChapters = `SELECT notebook_id FROM learning_book WHERE ${isOfBuiltInBook} AND about ->> 'chapterCount' >
  (SELECT count(*) FROM learning_unit WHERE learning_unit.notebook_id = learning_book.notebook_id)`
const withoutText = `SELECT notebook_id FROM learning_unit WHERE content IS NULL AND ${isOfBuiltInBook}`

/** What damage has taken from a book that comes with the browser is there again as soon as somebody looks. */
export function refillBooks(db: WritableDb): Promise<void> | undefined {
  const isDamaged = [withoutRecord, withoutChapters, withoutText].some((sql) => db.get(sql) !== undefined)
  return isDamaged ? refill(db) : undefined
}

async function refill(db: WritableDb): Promise<void> {
  const books = await readBuiltInBooks()
  db.transaction(() => {
    for (const book of books) refillBook(db, book)
  })
}

function refillBook(db: WritableDb, book: BuiltInBook): void {
  const known = db.get<{ notebook_id: string }>(`${withoutRecord} AND name = ?`, book.title)
  if (known) recordBuiltInBook(db, known.notebook_id, book)
  const short = db.get<{ notebook_id: string }>(`${withoutChapters} AND book_id = ?`, book.id)
  if (short) addChapters(db, short.notebook_id, book)
  const empty = db.all<{ id: string; title: string }>(
    `SELECT id, title FROM learning_unit JOIN learning_book USING (notebook_id)
      WHERE content IS NULL AND book_id = ?`,
    book.id,
  )
  for (const { id, title } of empty) {
    const card = book.cards.find((each) => each.title === title)
    if (card) storeContent(db, id, unitOfCard(card), false)
  }
}
