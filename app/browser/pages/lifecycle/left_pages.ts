import type { DocumentState } from '../../../../protocol/page_reports.ts'
import type { FramePlace } from '../../../../protocol/page_views.ts'

/** One document of a page: the page's own or that of a frame. */
export interface KeptDocument extends DocumentState {
  readonly url: string
  readonly isMainFrame: boolean
}

/** Where a tab has been, and what was entered there. */
export interface LeftPage {
  /** In the tab's history. */
  readonly place: number
  readonly url: string
  readonly documents: readonly KeptDocument[]
  readonly frames?: readonly FramePlace[] | undefined
  /** The person has sent a form from there. */
  readonly isSent?: boolean
  /** What a server said to a form: whoever asks for it anew may get something else, or nothing. */
  readonly isAnswer?: boolean | undefined
  /** What one of our own pages wants to find again itself. */
  readonly kept?: unknown
}

const mostPages = 20

export function hasContent({ scrollPlaces, fields }: KeptDocument): boolean {
  return scrollPlaces.length > 0 || fields.length > 0
}

export function isWorthKeeping({ isAnswer, kept, documents, frames = [] }: LeftPage): boolean {
  return isAnswer || kept !== undefined || frames.length > 0 || documents.some(hasContent)
}

export function withoutSent(page: LeftPage): LeftPage {
  const documents = page.documents.map((kept) => ({
    ...kept,
    fields: kept.fields.filter(({ isSent }) => !isSent),
  }))
  return { ...page, documents }
}

/** Another page may have come instead of the one that was asked for. */
export function isSameStep(one: LeftPage, other: LeftPage): boolean {
  return one.place === other.place && one.url === other.url
}

/**
 * The engine knows how a page was left only while it lives itself. Whoever steps back after a restart, or after the tab has
 * slept, finds it as it was all the same.
 */
export class LeftPages {
  #pages: readonly LeftPage[] = []

  /** The one left last comes last. */
  get all(): readonly LeftPage[] {
    return this.#pages
  }

  add(...pages: readonly LeftPage[]): void {
    for (const page of pages) {
      const others = this.#pages.filter((other) => !isSameStep(other, page))
      this.#pages = isWorthKeeping(page) ? [...others, page].slice(-mostPages) : others
    }
  }

  take(isMeant: (page: LeftPage) => boolean): LeftPage | undefined {
    const page = this.#pages.findLast(isMeant)
    this.#pages = this.#pages.filter((other) => other !== page)
    return page
  }

  /** A new step has taken the place of all that lay ahead. */
  forgetBehind(place: number): void {
    this.#pages = this.#pages.filter((page) => page.place <= place)
  }

  forgetOldest(): void {
    this.#pages = this.#pages.slice(1)
  }
}
