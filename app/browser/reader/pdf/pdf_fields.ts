import type { PDFDocumentProxy } from 'pdfjs-dist'

interface FieldObject {
  readonly id: string
  readonly type: string
  /** From zero; -1 for what only holds others. */
  readonly page: number
  readonly editable?: boolean
  readonly password?: boolean
}

/** As the library describes what lies on a page. */
export interface PageNote {
  readonly id: string
  readonly multiLine?: boolean
  readonly combo?: boolean
  readonly fieldFlags?: number
  readonly fieldValue?: unknown
  readonly actions?: ReadonlyMap<string, unknown> | null
  readOnly?: boolean
  hasOwnCanvas?: boolean
  readonly defaultAppearanceData?: { fontSize: number }
  textContent?: readonly string[] | undefined
}

const secret = 'password'

export function isSecret({ field }: { readonly field: string }): boolean {
  return field.startsWith(secret)
}

/** The kind and name of each, by its id. */
export async function fieldsOf(document: PDFDocumentProxy): Promise<ReadonlyMap<string, string>> {
  const fields = await fieldObjects(document)
  return new Map(fields.map(({ id, type, password, name }) => [id, `${password ? secret : type} ${name}`]))
}

/** From zero, those with something to fill in. */
export async function pagesToFill(document: PDFDocumentProxy): Promise<readonly number[]> {
  const fields = await fieldObjects(document)
  const pages = fields.filter(({ page, editable }) => page >= 0 && editable).map(({ page }) => page)
  return [...new Set(pages)].sort((one, other) => one - other)
}

async function fieldObjects(document: PDFDocumentProxy) {
  const byName = ((await document.getFieldObjects()) ?? new Map()) as ReadonlyMap<string, FieldObject[]>
  return [...byName].flatMap(([name, fields]) => fields.map((field) => ({ ...field, name })))
}

/** From a size of zero on, the text is as large as its field allows. */
const [largestText, textOfManyLines] = [100, 12]

/** The library would show what has stood in a field before, in the lines that it was broken into. */
export function showValue(note: PageNote, isFilledIn: boolean): void {
  if (isFilledIn || !note.actions?.has('Format')) note.textContent = undefined
  // Whoever fills it in has to do what a script would.
  if (note.actions?.has('Calculate')) Object.assign(note, { readOnly: false, hasOwnCanvas: false })
  const { defaultAppearanceData: look, multiLine } = note
  if (look && !look.fontSize) look.fontSize = multiLine ? textOfManyLines : largestText
}
