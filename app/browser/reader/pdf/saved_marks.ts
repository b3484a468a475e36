import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'

/** The library writes what has such a name into the file as a note of its page, or takes such a note out of it. */
export const markId = 'pdfjs_internal_editor_'

/** A highlight that lies in the file itself. */
interface SavedMark {
  readonly id: string
  /** From zero. */
  readonly pageIndex: number
  readonly rect: readonly number[]
  /** Of each line, the corners from the upper left to the lower right. */
  readonly quadPoints: Float32Array
  /** What is written about it. */
  readonly popupRef: string
}

type Removal = Omit<SavedMark, 'quadPoints'> & { readonly deleted: true }

export function isRemoval(value: unknown): value is Removal {
  return (value as Partial<Removal>).deleted === true
}

/** In a document that has changed, something else may have the id. */
export async function canRemove(
  document: PDFDocumentProxy,
  { id, pageIndex, rect }: Removal,
): Promise<boolean> {
  if (pageIndex >= document.numPages) return false
  const notes = await (await document.getPage(pageIndex + 1)).getAnnotations()
  return marksAmong(notes, pageIndex).some((mark) => mark.id === id && `${mark.rect}` === `${rect}`)
}

/** Those of the pages that were drawn, but for what a person has removed. */
export class SavedMarks {
  readonly #storage: PDFDocumentProxy['annotationStorage']
  readonly #found = new Map<string, SavedMark>()

  constructor(storage: PDFDocumentProxy['annotationStorage']) {
    this.#storage = storage
    // The library draws no note that is named here. By itself it would name what its own editors have in hand.
    const get = () => {
      const ids = [...storage].flatMap(([, value]) => (isRemoval(value) ? value.id : []))
      return { ids: new Set(ids), hash: ids.join() }
    }
    Object.defineProperty(storage, 'modifiedIds', { get })
  }

  /** Answers the notes that are left. */
  learn<Note extends { readonly id: string }>(notes: readonly Note[], page: PDFPageProxy): Note[] {
    for (const mark of marksAmong(notes, page.pageNumber - 1)) this.#found.set(mark.id, mark)
    return notes.filter(({ id }) => !this.#isRemoved(id))
  }

  get all(): readonly SavedMark[] {
    return [...this.#found.values()].filter(({ id }) => !this.#isRemoved(id))
  }

  /** Answers false for what isn't one of them. */
  remove(markToRemove: string): boolean {
    const mark = this.#found.get(markToRemove)
    if (!mark) return false
    const { quadPoints: _, ...known } = mark
    this.#storage.setValue(markId + mark.id, { ...known, deleted: true })
    return true
  }

  #isRemoved(id: string): boolean {
    return this.#storage.has(markId + id)
  }
}

/** The library takes out only what is an object of its own in the file. */
function marksAmong(notes: readonly object[], pageIndex: number): SavedMark[] {
  const marks = notes as readonly (SavedMark & { readonly subtype: string })[]
  return marks
    .filter(({ subtype, id, quadPoints }) => subtype === 'Highlight' && quadPoints && /^\d+R\d*$/.test(id))
    .map(({ id, rect, quadPoints, popupRef }) => ({
      id,
      pageIndex,
      rect,
      quadPoints,
      popupRef: popupRef ?? '',
    }))
}
