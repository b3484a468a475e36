import { contentOf, originals } from './changed_fields.ts'

/** Some pages first wait for their server. */
const looksAfterMs = [600, 3000, 10_000]

/** Fields with a text that the window has been told of. */
let known: readonly HTMLElement[] = []
let timers: readonly ReturnType<typeof setTimeout>[] = []

export function noteKnownText(): void {
  known = [...originals.keys()].filter((field) => contentOf(field) !== '')
}

/**
 * A page that has saved a note or sent a message closes its field, or empties it, and no event tells of that. The window
 * would keep the text, and a start would put it into the next note.
 */
export function followTakenText(tellOfChange: () => void): void {
  for (const timer of timers) clearTimeout(timer)
  const look = () => {
    if (known.some((field) => !field.isConnected || contentOf(field) === '')) tellOfChange()
  }
  timers = looksAfterMs.map((ms) => setTimeout(look, ms))
}
