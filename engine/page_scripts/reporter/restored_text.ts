import type { FormField } from '../../../protocol/page_reports.ts'
import { isSecretField } from '../agent/secret_fields.ts'
import { contentOf, emptied, formOf, originals, picked, setByPage } from './changed_fields.ts'
import { fieldsWithFiles } from './chosen_files.ts'
import { isDrawnByScripts, isLoadedAgain } from './drawn_by_scripts.ts'
import {
  allFields,
  chooseQuietly,
  fillField,
  isTextField,
  kindOf,
  readField,
  readOriginal,
  resetField,
} from './form_fields.ts'
import { tell } from './form_text.ts'
import { isGivenAgain, noteGiven } from './given_to_editors.ts'
import { findMisplaced, type Refilled } from './misplaced_text.ts'
import { keepNamesAround } from './names_around.ts'
import { isOlderCopy } from './older_copy.ts'
import { KnownFields } from './same_field.ts'
import { noteFieldAnswered } from './sent_fields.ts'
import { noteTold } from './told_again.ts'

/** When the engine had filled in again what it knew. */
let refilledAtMs: number | undefined
let refilled: readonly Refilled[] = []
/** How long scripts may take to set up such fields, with what they find best. */
const settingUpMs = 500
/** With a text, many open suggestions over the page. */
const searches = '[type=search], [role=search] *, form[action]:not([method=post i]) *'
/** Editors where another text stood already. */
const broughtByPage = new WeakSet<FormField>()

/**
 * After a step back the engine fills in again what stood in the document before: for the person that is what they have
 * entered. It tells nobody, and scripts that know nothing of a text soon draw the field without it. A tick or a choice makes
 * many pages act, so only those hear of it that have drawn it themselves. Of what has come into a wrong field, nobody hears.
 * Answers whether there is any.
 */
export function noteRefilled(kept: readonly FormField[]): boolean {
  if (!isLoadedAgain()) return false
  refilledAtMs = performance.now()
  const filled = allFields().flatMap((field) => {
    const [original, value] = [readOriginal(field), readField(field)]
    return original === undefined || value === undefined || value === original || originals.has(field)
      ? []
      : [{ field, original, value }]
  })
  const misplaced = findMisplaced(filled, kept)
  for (const { field } of misplaced) resetField(field)
  refilled = filled.filter((each) => !misplaced.has(each))
  for (const { field, original } of refilled) {
    originals.set(field, original)
    keepNamesAround(field)
  }
  for (const field of fieldsWithFiles()) originals.set(field, '')
  for (const { field, value } of refilled) {
    // Of a choice that was given up the next one tells.
    const isGivenUp = isTextField(field) && field.type === 'radio' && value === 'false'
    const isHarmless = kindOf(field) === 'text' && !field.matches(searches)
    if (isGivenUp || !(isHarmless || isDrawnByScripts(field))) continue
    fillField(field, { value })
    noteTold(field)
  }
  return originals.size > 0
}

/** For a page that has been told of it before the window could say where it was entered. */
export function takeBackMisplaced(kept: readonly FormField[]): void {
  for (const { field, original } of findMisplaced(refilled, kept)) {
    fillField(field, { value: original })
    originals.delete(field)
  }
}

/** Answers those that have no place yet. Until the page is built, only those are due that its scripts will look for. */
export function restoreFormText(
  fields: readonly FormField[],
  { isBuilt, isKnownToEngine }: { readonly isBuilt: boolean; readonly isKnownToEngine: boolean },
): readonly FormField[] {
  if (!(isBuilt ? fields.length > 0 : fields.some(({ isCovered }) => isCovered))) return fields
  // All before the page changes anything because of the first.
  const present = new KnownFields(allFields())
  const found = new Map(fields.map((kept) => [kept, present.find(kept)]))
  const missing = fields.filter((kept) => {
    const { kind = 'text', isCovered = false, isPicked = false } = kept
    if (!isBuilt && !isCovered) return true
    const field = found.get(kept)
    // With the one before, the page may have drawn the form anew.
    if (!field?.isConnected) return true
    const isOurs = !isKnownToEngine || isLeftToUs(field, kept)
    if (!isOurs) return isOurs === undefined
    // Too late: what the page shows by now would no longer fit.
    if (isCovered && !field.checkVisibility()) return false
    // What the person has entered since stands.
    const isEntered = navigator.userActivation.hasBeenActive || contentOf(field) !== originals.get(field)
    if (readField(field) === kept.value || (originals.has(field) && isEntered)) return false
    const before = contentOf(field)
    // What proves that a form is its own page's is another with each load.
    if (kind === 'hidden' && before !== kept.before) return false
    if (kind === 'editable' && !isOlderCopy(field, kept)) {
      // The page may bring back by itself what was written there, and more than that.
      if (before !== '' && before !== kept.before) broughtByPage.add(kept)
      if (before !== kept.before) return true
      // And then it is the person who has emptied it.
      if (broughtByPage.has(kept) && navigator.userActivation.hasBeenActive) return false
    }
    originals.set(field, kind === 'editable' ? (kept.before ?? before) : before)
    if (isCovered || kind === 'hidden') setByPage.add(field)
    if (isPicked) picked.add(field)
    keepNamesAround(field)
    if (kept.isAnswer) {
      noteFieldAnswered(field)
      chooseQuietly(field, kept.value)
      return false
    }
    if (isPicked && isTextField(field) && isGivenAgain(kept)) {
      // To the page, what it hears of was written and not picked.
      field.value = kept.value
      return false
    }
    if (fillField(field, kept)) {
      if (kind === 'editable' || kind === 'text' || isPicked) noteGiven(field, kept)
      if (!isPicked) noteTold(field)
      return false
    }
    originals.delete(field)
    return true
  })
  if (missing.length < fields.length) tell()
  return missing
}

/**
 * Whether the engine has not filled it in again, as those that a script makes, or the page has taken that back, and has
 * entered nothing since. Unknown until both are done.
 */
function isLeftToUs(field: HTMLElement, { leftOut, isSent }: FormField): boolean | undefined {
  if (!leftOut && refilledAtMs === undefined) return undefined
  // What a code was for is done.
  if (isSent && isSecretField(field)) return false
  const form = formOf(field)
  if (form && emptied.has(form)) return false
  const original = readOriginal(field)
  if (original === undefined || contentOf(field) === original) return true
  return performance.now() < (refilledAtMs ?? Number.POSITIVE_INFINITY) + settingUpMs ? undefined : false
}
