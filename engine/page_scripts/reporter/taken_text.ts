import { contentOf } from './changed_fields.ts'
import { standingFields } from './sent_fields.ts'

/** Some pages first wait for their server. */
const looksAfterMs = [600, 3000, 10_000, 30_000, 120_000]

/** Fields with a text that the window has been told of. */
let known: readonly HTMLElement[] = []
let timers: readonly ReturnType<typeof setTimeout>[] = []

export function noteKnownText(): void {
  known = fieldsWithText()
}

function fieldsWithText(): readonly HTMLElement[] {
  return standingFields().filter((field) => contentOf(field) !== '')
}

/**
 * A page that has saved a note or sent a message closes its field, or empties it, and no event tells of that. The window
 * would keep the text, and a start would put it into the next note.
 */
export function followTakenText(tellOfChange: () => void): void {
  for (const timer of timers) clearTimeout(timer)
  const look = () => {
    // A form may also come back, with word that sending has failed.
    if (new Set(known).symmetricDifference(new Set(fieldsWithText())).size > 0) tellOfChange()
  }
  timers = looksAfterMs.map((ms) => setTimeout(look, ms))
}
