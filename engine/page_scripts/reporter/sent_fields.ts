import { isSecretField } from '../agent/secret_fields.ts'
import { contentOf, formOf, originals } from './changed_fields.ts'
import { allFields, kindOf } from './form_fields.ts'

/** Those that the person has not written in since. */
const sentFields = new WeakSet<HTMLElement>()

/** Ticks and choices that a server has made again as they were sent. */
const answeredFields = new WeakSet<HTMLElement>()

export function noteFieldAnswered(field: HTMLElement): void {
  answeredFields.add(field)
}

export function isFieldAnswered(field: HTMLElement): boolean {
  return answeredFields.has(field)
}

export function noteFieldSent(field: HTMLElement): void {
  sentFields.add(field)
}

export function noteFieldWritten(field: HTMLElement): void {
  sentFields.delete(field)
  answeredFields.delete(field)
}

export function isFieldSent(field: HTMLElement): boolean {
  return sentFields.has(field)
}

export function isEmptiedSince(field: HTMLElement): boolean {
  return isFieldSent(field) && ['', originals.get(field)].includes(contentOf(field))
}

/**
 * Where the person finds what they have entered. Many answers come in another tab or frame, or never, while the form stands
 * there as it was. A page that has taken what was sent empties the form or puts it away.
 */
export function standingFields(): readonly HTMLElement[] {
  const written = [...originals.keys()].filter((field) => field.isConnected)
  if (!written.some(isFieldSent)) return written
  // Of a long form, the page may show one part at a time.
  const formsInSight = new Set(allFields().filter(isInSight).map(formOf))
  const isTaken = (field: HTMLElement) => isEmptiedSince(field) || !formsInSight.has(formOf(field))
  // What a code was for is done.
  return written.filter((field) => !isFieldSent(field) || !(isTaken(field) || isSecretField(field)))
}

function isInSight(field: HTMLElement): boolean {
  const isField = kindOf(field) !== undefined
  return isField && field.checkVisibility({ opacityProperty: true, visibilityProperty: true })
}
