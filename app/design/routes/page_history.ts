/** Which pages came and went lately, for reports of errors. The keys are those of the report. */
interface PageHistoryEntry {
  readonly timestamp: string
  readonly action: 'push' | 'pop_to'
  readonly route_type: 'AppPageRoute'
  readonly page?: 'root'
}

const keptEntries = 30

export class PageHistory {
  #entries: readonly PageHistoryEntry[] = []
  #isStarted = false

  get entries(): readonly PageHistoryEntry[] {
    return this.#entries
  }

  /** Nothing is kept before. The window then shows its first page. */
  start(): void {
    if (this.#isStarted) return
    this.#isStarted = true
    this.record('push', { isRoot: true })
  }

  record(action: PageHistoryEntry['action'], { isRoot }: { isRoot: boolean }): void {
    if (!this.#isStarted) return
    const timestamp = new Date().toISOString()
    const entry: PageHistoryEntry = { timestamp, action, route_type: 'AppPageRoute' }
    this.#entries = [...this.#entries, isRoot ? { ...entry, page: 'root' as const } : entry].slice(
      -keptEntries,
    )
  }
}

export const pageHistory = new PageHistory()
