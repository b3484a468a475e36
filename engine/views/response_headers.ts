import type { Protocol } from 'puppeteer-core'

/** The headers of a server's answer, by whatever case it wrote their names in. */
export class ResponseHeaders {
  readonly all: Readonly<Record<string, string>>

  constructor(entries: readonly Protocol.Fetch.HeaderEntry[] = []) {
    this.all = Object.fromEntries(entries.map(({ name, value }) => [name.toLowerCase(), value]))
  }

  get mimeType(): string | undefined {
    return this.all['content-type']?.split(';')[0]?.trim().toLowerCase() || undefined
  }

  get charset(): string | undefined {
    return /charset="?([\w-]+)/i.exec(this.all['content-type'] ?? '')?.[1]
  }

  get disposition(): string | undefined {
    return this.all['content-disposition']
  }

  /** The server wants it to be saved, and not shown. */
  get isToSave(): boolean {
    return /^\s*attachment\b/i.test(this.disposition ?? '')
  }

  /** -1 when the server does not say. */
  get length(): number {
    const length = this.all['content-length'] ?? ''
    return /^\d+$/.test(length) ? Number(length) : -1
  }
}
