import type { BuiltInBook } from './built_in_book.ts'
import { finance } from './finance.ts'
import { mathematics } from './mathematics.ts'

export const builtInBooks: readonly BuiltInBook[] = [finance, mathematics]
