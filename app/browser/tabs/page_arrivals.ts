/** Who has seen a page for less than this has only been led on by it. */
const passingMs = 1000

// Numbers start anew with every document of the window, and the core may remember those of an earlier one.
let lastNavigation = Math.floor(performance.timeOrigin) * 1000

/** Follows how pages come into a tab: a page that leads on at once belongs to the navigation that has led to it. */
export class PageArrivals {
  navigation = ++lastNavigation
  /** Of what the tab's page shows. The history has to be told of a page that has come, and of no failure. */
  latest: 'page' | 'failure' | undefined
  /** It is the first that the tab's live page shows: a tab that wakes brings back what was there. */
  isWaking = true
  #hasShown = false
  #cameAtMs = Number.NEGATIVE_INFINITY
  #isLoaded = true
  #isLedOn = false

  onLoadStart(): void {
    this.#isLedOn = !this.#isLoaded || performance.now() - this.#cameAtMs < passingMs
  }

  onPage(): void {
    if (!this.#isLedOn) {
      this.navigation = ++lastNavigation
      this.isWaking = !this.#hasShown
    }
    this.#hasShown = true
    this.latest = 'page'
    this.#cameAtMs = performance.now()
    this.#isLoaded = false
    this.#isLedOn = false
  }

  /** What has come is shown by one of our own pages. */
  onOwnPage(): void {
    this.navigation = ++lastNavigation
  }

  onPageGone(): void {
    this.#hasShown = false
  }

  onFailure(): void {
    this.latest = 'failure'
  }

  onLoadStop(): void {
    this.#isLoaded = true
  }
}
