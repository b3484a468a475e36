/** Marks in a name that turn the direction of writing would turn the words around it, too. */
export function withoutTurns(name: string): string {
  return name.replace(/[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '')
}

/** A title from a page or a person; empty where nobody would see anything of it. */
export function readableTitle(title: string): string {
  return /[^\p{C}\p{Z}]/u.test(title) ? withoutTurns(title).trim() : ''
}

/** A name within a sentence of ours. */
export const apart = (name: string): string => `\u2068${withoutTurns(name)}\u2069`

/** The lines of a text, from 1, that are read in another order than they are written. */
export function turnedLines(text: string): readonly number[] {
  const lines: number[] = []
  let line = 1
  for (const [mark] of text.matchAll(/\n|[\u202a-\u202e\u2066-\u2069]/g)) {
    if (mark === '\n') line++
    else if (lines.at(-1) !== line) lines.push(line)
  }
  return lines
}
