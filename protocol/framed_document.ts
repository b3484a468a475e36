/** A line of a PDF's page as the engine's viewer draws that unenlarged. It is turned around the page's upper left corner. */
export interface PrintedLine {
  /** In degrees, clockwise. */
  readonly angle: number
  readonly pieces: readonly PrintedPiece[]
}

interface PrintedPiece {
  readonly text: string
  /** Where its letters begin to stand, before the line is turned. */
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

/** As the engine's viewer has laid out the pages of a document. */
export interface DocumentLayout {
  readonly width: number
  readonly height: number
  readonly pageDimensions: readonly {
    readonly x: number
    readonly y: number
    readonly width: number
    readonly height: number
  }[]
  readonly layoutOptions: {
    /** In quarters, clockwise. */
    readonly defaultPageOrientation: number
    readonly twoUpViewEnabled: boolean
  }
}
