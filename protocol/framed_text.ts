/** A frame in sight that shows a PDF, which only the window can read. */
export interface FramedPdf {
  readonly pdfFrameId: string
}

/** What a frame in sight says, as the article of a page is told. */
export interface FramedText {
  readonly title: string
  readonly plainText: string
  readonly renderedContent: string
  readonly contentHtml: string
  /** Long enough to be read for itself. */
  readonly isArticle: boolean
}
