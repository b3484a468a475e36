import { type Argument, pluralOf } from '../forms.ts'

export const plural = pluralOf('en')

export const counted = (count: Argument, one: string) =>
  `${count} ${plural(Number(count), { one, other: `${one}s` })}`
