import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import { ChoiceLists } from './choice_lists.ts'
import { fieldsOf, type PageNote, showValue } from './pdf_fields.ts'
import { canRemove, isRemoval, markId, SavedMarks } from './saved_marks.ts'

/** What a person has entered in a field of a document, or highlighted in it, or which highlight they have removed. */
export interface PdfEntry {
  readonly id: string
  /** Its kind and name: in a document that has changed, another field may have the id. */
  readonly field: string
  readonly value: unknown
}

const mark = 'highlight'

export function isMark({ field }: PdfEntry): boolean {
  return field === mark
}

interface PdfEntriesOptions {
  readonly document: PDFDocumentProxy
  /** Whatever happens in it may be the person's. */
  readonly container: HTMLElement
  /** Those that the document has already. */
  readonly entries: readonly PdfEntry[]
  readonly signal: AbortSignal
}

/** What a person has entered in an open document. */
export class PdfEntries {
  readonly savedMarks: SavedMarks
  readonly lists: ChoiceLists
  readonly #document: PDFDocumentProxy
  #fields: ReadonlyMap<string, string> = new Map()
  #entries: readonly PdfEntry[] | undefined

  constructor({ document, container, entries, signal }: PdfEntriesOptions) {
    this.#document = document
    this.#entries = entries
    const { annotationStorage: storage } = document
    this.savedMarks = new SavedMarks(storage)
    this.lists = new ChoiceLists(storage)
    // The library notes things by itself, too. Only what comes of an event is the person's.
    let isChanged = false
    Object.assign(storage, {
      onSetModified: () => {
        isChanged = true
      },
    })
    const begin = () => {
      isChanged = false
      storage.resetModified()
    }
    const end = async () => {
      if (isChanged) await this.#change()
    }
    const getPage = document.getPage.bind(document)
    document.getPage = async (number) => {
      const page = await getPage(number)
      if (!Object.hasOwn(page, 'getAnnotations')) showValues(page, storage, this)
      return page
    }
    for (const type of ['input', 'change', 'click']) {
      container.addEventListener(type, begin, { capture: true, signal })
      container.addEventListener(type, () => void end(), { signal })
    }
  }

  /** None as long as nobody has entered anything. */
  get all(): readonly PdfEntry[] {
    this.#entries ??= [...this.#document.annotationStorage].flatMap(([id, entered]) => {
      if (id.startsWith(markId)) return { id, field: mark, value: entered }
      const field = this.#fields.get(id)
      return field === undefined ? [] : { id, field, value: entered.value }
    })
    return this.#entries
  }

  /** Those that aren't in the file yet, by their ids. */
  get marks(): ReadonlyMap<string, unknown> {
    const marks = this.all.filter((entry) => isMark(entry) && !isRemoval(entry.value))
    return new Map(marks.map(({ id, value }) => [id, value]))
  }

  async addMarks(marks: readonly object[]): Promise<void> {
    for (const each of marks)
      this.#document.annotationStorage.setValue(`${markId}${crypto.randomUUID()}`, each)
    await this.#change()
  }

  async removeMarks(ids: readonly string[]): Promise<void> {
    for (const id of ids) if (!this.savedMarks.remove(id)) this.#document.annotationStorage.remove(id)
    await this.#change()
  }

  async #change(): Promise<void> {
    if (this.#fields.size === 0) this.#fields = await fieldsOf(this.#document)
    this.#entries = undefined
  }
}

function showValues(
  page: PDFPageProxy,
  storage: PDFDocumentProxy['annotationStorage'],
  { savedMarks, lists }: PdfEntries,
): void {
  const getNotes = page.getAnnotations.bind(page)
  page.getAnnotations = async (options) => {
    const notes = savedMarks.learn<PageNote>(await getNotes(options), page)
    for (const note of notes) {
      showValue(note, storage.has(note.id))
      lists.learn(note)
    }
    return notes
  }
}

/** Into the document that they were entered in, or one that has the same fields. */
export async function putEntries(document: PDFDocumentProxy, entries: readonly PdfEntry[]): Promise<void> {
  if (entries.length === 0) return
  const fields = await fieldsOf(document)
  for (const entry of entries) {
    const { id, field, value } = entry
    if (isMark(entry)) {
      if (!isRemoval(value) || (await canRemove(document, value)))
        document.annotationStorage.setValue(id, value as object)
    } else if (fields.get(id) === field) document.annotationStorage.setValue(id, { value })
  }
}
