import type { ReactNode } from 'react'

/** Inserted as it stands. */
export type Argument = string | number

/** A piece that the caller has styled itself. */
export type RichText = ReactNode

/** Picks a form by the language's rule for counting. */
export function pluralOf(language: string) {
  const rules = new Intl.PluralRules(language)
  return (count: number, forms: { one: string; other: string }): string =>
    rules.select(count) === 'one' ? forms.one : forms.other
}
