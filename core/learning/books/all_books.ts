import type { BuiltInBook } from './built_in_book.ts'

export const builtInBooks: readonly BuiltInBook[] = []
