import { createElement, Fragment, type ReactNode } from 'react'

/** Inserted as it stands. */
export type Argument = string | number

/** A piece that the caller has styled itself. */
export type RichText = ReactNode

/** A fragment, since React asks for keys on the pieces of an array. */
export function richText(...pieces: RichText[]): RichText {
  return createElement(Fragment, null, ...pieces)
}

/** Picks a form by the language's rule for counting. */
export function pluralOf(language: string) {
  const rules = new Intl.PluralRules(language)
  return (count: number, forms: { one: string; other: string }): string =>
    rules.select(count) === 'one' ? forms.one : forms.other
}
