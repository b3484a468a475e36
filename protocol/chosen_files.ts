/** A file in a field of a page. */
export interface ChosenFile {
  readonly size: number
  readonly lastModified: number
}

export interface KeptFile {
  /** Where it lies, sealed: a page's process must not name files that nobody has chosen there. */
  readonly place: string
  /** From the folder on that was chosen with it. */
  readonly inFolder?: string
}
