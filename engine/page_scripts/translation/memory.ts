import { patternOf, withNumbersOf } from './numbers.ts'

/** Translations of the page's texts, for as long as its document lives. Nothing is asked for twice. */
export class Memory {
  readonly #known = new Map<string, string>()
  readonly #patterns = new Map<string, { readonly text: string; readonly translation: string }>()

  learn(text: string, translation: string): void {
    this.#known.set(text, translation)
    this.#patterns.set(patternOf(text), { text, translation })
  }

  /** Whether one like it, but for its numbers, has been translated. */
  knowsLike(text: string): boolean {
    return this.#patterns.has(patternOf(text))
  }

  recall(text: string): string | undefined {
    const known = this.#known.get(text)
    if (known !== undefined) return known
    const alike = this.#patterns.get(patternOf(text))
    return alike && withNumbersOf(text, alike)
  }
}
