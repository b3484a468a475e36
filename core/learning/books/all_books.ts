import type { BuiltInBook } from './built_in_book.ts'
import { computerScience } from './computer_science.ts'
import { finance } from './finance.ts'
import { law } from './law.ts'
import { mathematics } from './mathematics.ts'
import { medicine } from './medicine.ts'
import { neuroscience } from './neuroscience.ts'

export const builtInBooks: readonly BuiltInBook[] = [
  finance,
  law,
  medicine,
  computerScience,
  mathematics,
  neuroscience,
]
