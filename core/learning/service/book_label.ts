import type { ReadableDb } from '../../runtime/database.ts'
import type { NotebookRow } from '../store/notebooks.ts'

/** What a notebook keeps of the book that it was made from, whatever becomes of the book. */
export interface BookLabel {
  /** Its cover is made from it, and so is its place among tasks of the same rank. */
  readonly slug: string
  readonly title: string
  /** Both are empty for what somebody has made of their own material. */
  readonly author: string
  readonly subject: string
  readonly edition: number
  /** Of a built-in book, whose map has tracks. */
  readonly chapterCount?: number
}

interface BookRow {
  readonly notebook_id: string
  readonly book_id: string
  readonly about: string
}

export function bookOf(db: ReadableDb, notebookId: string): BookLabel | undefined {
  const row = db.get<BookRow>('SELECT * FROM learning_book WHERE notebook_id = ?', notebookId)
  return row && (JSON.parse(row.about) as BookLabel)
}

/** The notebook that was made from a book, by the book's id. */
export function subscriptions(db: ReadableDb): ReadonlyMap<string, string> {
  const rows = db.all<BookRow>('SELECT * FROM learning_book')
  return new Map(rows.map(({ book_id, notebook_id }) => [book_id, notebook_id]))
}

/** As if it were a book: this is how the square shows what somebody shares. */
export function labelOf(db: ReadableDb, { id, name }: NotebookRow): BookLabel {
  const book = bookOf(db, id) ?? { slug: `personal-${id}`, author: '', subject: '', edition: 1 }
  return { ...book, title: name }
}
