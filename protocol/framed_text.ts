/** What a frame in sight says, as the article of a page is told. */
export interface FramedText {
  readonly title: string
  readonly plainText: string
  readonly renderedContent: string
  readonly contentHtml: string
  /** Long enough to be read for itself. */
  readonly isArticle: boolean
}
