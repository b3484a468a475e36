import type { FormField } from '../../../protocol/page_reports.ts'
import { allFields, kindOf, readField } from './form_fields.ts'
import { KnownFields, nameOf } from './same_field.ts'

/** A field that the engine has filled in again. */
export interface Refilled {
  readonly field: HTMLElement
  /** As the document itself says. */
  readonly original: string
  readonly value: string
}

const keyOf = ({ kind = 'text', name, value }: Pick<FormField, 'kind' | 'name' | 'value'>) =>
  JSON.stringify([kind, name, value])

/**
 * The engine goes by the names of fields and their order. A form that shows its steps one after the other begins anew with the
 * first, and there the text of a later one would be sent as something else. `kept` says where it was entered.
 */
export function findMisplaced(
  refilled: readonly Refilled[],
  kept: readonly FormField[],
): ReadonlySet<Refilled> {
  if (refilled.length === 0 || kept.length === 0) return new Set()
  const present = new KnownFields(allFields())
  const keptAlike = Map.groupBy(kept, keyOf)
  const isMisplaced = ({ field, value }: Refilled) => {
    const alike = keptAlike.get(keyOf({ kind: kindOf(field), name: nameOf(field), value })) ?? []
    const own = alike.map((each) => present.find(each))
    const isMissing = own.some((each) => !each || readField(each) !== value)
    return isMissing && !own.includes(field) && readField(field) === value
  }
  return new Set(refilled.filter(isMisplaced))
}
