/** Finds the texts in an answer while it is being written. */
export class AnsweredTexts {
  #unread = ''

  /** Those that have become whole with this piece, by their numbers from 1. */
  take(piece: string): (readonly [number: number, text: string])[] {
    this.#unread += piece
    const found: (readonly [number, string])[] = []
    for (;;) {
      const match = /<t(\d+)>([\s\S]*?)<\/t\1>/.exec(this.#unread)
      if (!match) return found
      found.push([Number(match[1]), match[2] ?? ''])
      this.#unread = this.#unread.slice(match.index + match[0].length)
    }
  }
}
