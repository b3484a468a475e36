export interface ExtractionManner {
  /** In the language in which the person reads the page, not in its own. */
  readonly asShown?: boolean
  /** Also the short texts in frames beside an article, which are mostly advertising. */
  readonly isWhole?: boolean
}

/** Fails with a message for the person. */
export type ExtractText = (manner?: ExtractionManner) => Promise<PageArticle>

/** The article of a page. Every text is trimmed, and empty when the page does not tell it. */
export interface PageArticle {
  readonly url: string
  /** The address when the page has no title. */
  readonly title: string
  /** One paragraph a line. */
  readonly plainText: string
  /** As it is read and studied: with space between paragraphs and marks before the items of lists. */
  readonly renderedContent: string
  readonly contentHtml: string
  readonly excerpt: string
  readonly siteName: string
  readonly byline: string
  readonly lang: string
  readonly published: string
  /** Its words are not the author's. */
  readonly isTranslated?: boolean
}
