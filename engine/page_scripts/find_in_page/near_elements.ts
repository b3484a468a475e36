/** Which elements are in sight or nearly so. The engine finds that out for thousands while it draws anyway. */
export class NearElements {
  readonly #near = new Set<Element>()
  #isKnown = false
  readonly #observer = new IntersectionObserver(
    (entries) => {
      this.#isKnown = true
      for (const { target, isIntersecting } of entries) {
        if (isIntersecting) this.#near.add(target)
        else this.#near.delete(target)
      }
    },
    { rootMargin: '50%' },
  )

  constructor(elements: Iterable<Element>) {
    for (const element of new Set(elements)) this.#observer.observe(element)
  }

  get isKnown(): boolean {
    return this.#isKnown
  }

  /** Until the engine has looked, any may be near. */
  has(element: Element): boolean {
    return !this.#isKnown || this.#near.has(element)
  }

  end(): void {
    this.#observer.disconnect()
  }
}
