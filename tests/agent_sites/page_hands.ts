import type { Talk } from '../scripted_model.ts'

/** A step as models write it. */
export type Step = { readonly do: string; readonly [detail: string]: unknown }

/**
 * Acts on a page as a model does: all it knows is the newest view, in which it looks for what it needs by role and name.
 */
export class PageHands {
  readonly #talk: Talk
  readonly #tab: string | undefined
  view = ''

  constructor(talk: Talk, tab?: string) {
    this.#talk = talk
    this.#tab = tab
  }

  async look(wish: { readonly search?: string; readonly text?: true } = {}): Promise<string> {
    this.view = await this.#talk.use('pageObserve', { ...this.#where, ...wish })
    return this.view
  }

  async act(...steps: readonly Step[]): Promise<string> {
    this.view = await this.#talk.use('pageAct', { ...this.#where, steps })
    return this.view
  }

  open(url: string): Promise<string> {
    return this.act({ do: 'open', url })
  }

  async press(role: string, name: string, details: object = {}): Promise<string> {
    return this.act({ do: 'press', ref: await this.ref(role, name), ...details })
  }

  async type(name: string, text: string): Promise<string> {
    return this.act({ do: 'type', ref: await this.ref('textbox', name), text })
  }

  /** Looks for it where it isn't in sight. */
  async ref(role: string, name: string): Promise<string> {
    const found = this.seen(role, name)
    if (found) return found
    await this.look({ search: name })
    const further = this.seen(role, name)
    if (!further) throw new Error(`there is no ${role} "${name}" in: ${this.view}`)
    return further
  }

  /** The reference of the last one so called: a dialog's things come after those of the page below. */
  seen(role: string, name: string): string | undefined {
    const lines = this.view
      .split('\n')
      .filter((line) => line.trimStart().replace(/^- /, '').startsWith(`${role} "`))
    const line =
      lines.findLast((each) => each.includes(`"${name}`)) ?? lines.findLast((each) => each.includes(name))
    return /\[(d\d+e\d+)\]/.exec(line ?? '')?.[1]
  }

  get #where() {
    return this.#tab === undefined ? {} : { tab: this.#tab }
  }
}
