import type { DialogEvent } from './page_prompts.ts'

type Dialog = DialogEvent['dialog']

/**
 * An answer to a page whose element has gone ends the whole window, and what nobody holds any more the engine answers
 * by itself.
 */
const unanswerable: Dialog[] = []

/** What a page asks with `alert` and the like. It stands still until that is answered. */
export class PageDialogs {
  readonly #open = new Set<Dialog>()
  /** Whether the page has ever shown one. */
  hasAsked = false
  /** Nobody answers the page any more. */
  #isDismissing = false
  #isEnded = false

  get isAsking(): boolean {
    return this.#open.size > 0
  }

  /** `ask` gives the text for it, or anything else where it is cancelled. */
  async answer(dialog: Dialog, ask: () => Promise<unknown>): Promise<void> {
    this.hasAsked = true
    if (this.#isEnded) {
      unanswerable.push(dialog)
      return
    }
    if (this.#isDismissing) {
      dialog.cancel()
      return
    }
    this.#open.add(dialog)
    const entered = await ask()
    if (!this.#open.delete(dialog)) return
    if (typeof entered === 'string') dialog.ok(entered)
    else dialog.cancel()
  }

  /** To be called before the page's element goes: until its dialogs are answered, the engine lets no page be pressed. */
  dismiss(): void {
    this.#isDismissing = true
    for (const dialog of this.#open) dialog.cancel()
    this.#open.clear()
  }

  /** The page's element is about to go. */
  end(): void {
    this.#isEnded = true
  }
}
