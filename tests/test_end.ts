/** A test, or all of a file. */
export interface TestEnd {
  after(end: () => void): void
}
