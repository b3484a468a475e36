import type { FormField } from '../../../protocol/page_reports.ts'
import { contentOf, originals } from './changed_fields.ts'
import { isOlderCopy } from './older_copy.ts'

/** What editors and text fields have got back. Some editors show it only a moment later. */
const givenToEditors = new Map<HTMLElement, { readonly kept: FormField; readonly atMs: number }>()
const givenTwice = new WeakSet<FormField>()
const editorSettlesMs = 1000
/** To compare long texts in each frame would cost too much. */
const lookEveryMs = 250
let lookedAtMs = 0

export function noteGiven(editor: HTMLElement, kept: FormField): void {
  givenToEditors.set(editor, { kept, atMs: performance.now() })
}

/** Once a person has pressed anything it may be they who empty them, as with a message that is sent. */
export function mayEmptyEditors(): boolean {
  return givenToEditors.size > 0 && !navigator.userActivation.hasBeenActive
}

export function stillComing(editor: HTMLElement): FormField | undefined {
  const given = givenToEditors.get(editor)
  return given && mayEmptyEditors() && isTakenBack(editor, given.kept) ? given.kept : undefined
}

/** Other fields are emptied by pages on purpose; of what was picked, they take back what they believe to be written. */
function isTakenBack(field: HTMLElement, kept: FormField): boolean {
  const isEmptied = (kept.kind === 'editable' || kept.isPicked) && contentOf(field) === originals.get(field)
  return isEmptied || isOlderCopy(field, kept)
}

export function isGivenAgain(kept: FormField): boolean {
  return givenTwice.has(kept)
}

/**
 * What is to be given back once more: many editors empty themselves, or are made anew, before they are ready. A second time
 * only, as some take nothing from others.
 */
export function takeBackLost(): readonly FormField[] {
  const nowMs = performance.now()
  if (nowMs < lookedAtMs + lookEveryMs) return []
  lookedAtMs = nowMs
  const latestMs = nowMs - editorSettlesMs
  return [...givenToEditors].flatMap(([field, { kept, atMs }]) => {
    const isLost = atMs < latestMs && (stillComing(field) || (!field.isConnected && mayEmptyEditors()))
    if (!isLost || givenTwice.has(kept)) return []
    givenTwice.add(kept)
    givenToEditors.delete(field)
    originals.delete(field)
    return [kept]
  })
}
