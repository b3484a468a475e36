/** A tab that was opened behind others long ago is no new one to whoever looks at it. */
const newForMs = 2000

/** Which tabs have just been created: they come from below, while others that somebody chooses are simply there. */
class CreatedTabs {
  readonly #createdAtMs = new Map<string, number>()
  /** None before the workspace is there. */
  #known: ReadonlySet<string> | undefined

  follow(tabIds: ReadonlySet<string>): void {
    if (!this.#known && tabIds.size === 0) return
    for (const tabId of tabIds)
      if (this.#known?.has(tabId) === false) this.#createdAtMs.set(tabId, performance.now())
    this.#known = tabIds
  }

  /** Who looks through the cards of a window hasn't asked for the tab that was opened there a moment ago. */
  forget(): void {
    this.#createdAtMs.clear()
  }

  /** Once for each. */
  take(tabId: string): boolean {
    const createdAtMs = this.#createdAtMs.get(tabId) ?? -newForMs
    this.#createdAtMs.delete(tabId)
    return performance.now() - createdAtMs < newForMs
  }
}

export const createdTabs = new CreatedTabs()
