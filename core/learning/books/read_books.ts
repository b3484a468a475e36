import type { BuiltInBook } from './built_in_book.ts'

/** All of them, in order. Their texts are read from the disk when somebody first asks for them, not at the start. */
export async function readBuiltInBooks(): Promise<readonly BuiltInBook[]> {
  const { builtInBooks } = await import('./all_books.ts')
  return builtInBooks
}
