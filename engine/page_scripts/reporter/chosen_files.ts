import type { ChosenFile, KeptFile } from '../../../protocol/chosen_files.ts'
import { report, world } from '../world.ts'

/** Whoever chooses more has chosen a folder, and mostly to send it at once. */
const mostFiles = 1000

/** By field, how its files are found again; nothing where that is unknown. */
const noted = new WeakMap<HTMLInputElement, { readonly files: FileList | null; readonly note?: string }>()
/** What fields are about to get back. */
const coming = new WeakMap<HTMLInputElement, string>()

/** What the engine is being asked about: files, or the field that takes some. */
let inQuestion: readonly (File | HTMLInputElement)[] = []
let lastQuestion: Promise<unknown> = Promise.resolve()
world.answer('filesInQuestion', () => inQuestion)

/** Answers with places of files; with none when the document is about to go. */
function ask(name: string, value: unknown, about: typeof inQuestion): Promise<readonly string[]> {
  const answer = lastQuestion.then(async () => {
    inQuestion = about
    return (await world.ask(name, value).catch(() => [])) as readonly string[]
  })
  lastQuestion = answer
  return answer
}

export function isFileField(field: Element): field is HTMLInputElement {
  return field instanceof HTMLInputElement && field.type === 'file'
}

export function fieldsWithFiles(): HTMLInputElement[] {
  const fields = document.querySelectorAll<HTMLInputElement>('input[type=file]')
  return [...fields].filter(({ files }) => files?.length)
}

/** Tells only whether it has changed. */
export function contentOfFileField(field: HTMLInputElement): string {
  return coming.get(field) ?? field.value
}

/** None until the engine has noted them; the window hears of it then. */
export function readFiles(field: HTMLInputElement): string | undefined {
  const { files } = field
  if (!files?.length) return coming.get(field)
  const known = noted.get(field)
  if (known?.files === files) return known.note
  noted.set(field, { files })
  if (files.length <= mostFiles) void noteFiles(field, files)
  return undefined
}

async function noteFiles(field: HTMLInputElement, files: FileList): Promise<void> {
  const chosen = [...files]
  const told = chosen.map(({ size, lastModified }): ChosenFile => ({ size, lastModified }))
  const places = await ask('noteFiles', told, chosen)
  // A picture that a script has made lies nowhere, and without it the others would be something else.
  if (places.length < chosen.length || noted.get(field)?.files !== files) return
  const kept = chosen.map(({ webkitRelativePath }, index): KeptFile => {
    return { place: places[index] ?? '', ...(webkitRelativePath && { inFolder: webkitRelativePath }) }
  })
  noted.set(field, { files, note: JSON.stringify(kept) })
  report('stateChanged', true)
}

/**
 * The page hears nothing of it, as when the engine itself fills a field in again: many send a file as soon as it is chosen,
 * and would send it twice.
 */
export async function giveFilesBack(field: HTMLInputElement, note: string): Promise<void> {
  const kept = JSON.parse(note) as KeptFile[]
  const taker = document.createElement('input')
  taker.type = 'file'
  taker.multiple = true
  coming.set(field, note)
  const places = kept.map(({ place }) => place)
  const given = await ask('wantFiles', places, [taker])
  coming.delete(field)
  // The person may have been faster.
  if (given.length > 0 && !field.files?.length) {
    const there = kept.filter(({ place }) => given.includes(place))
    const files = new DataTransfer()
    for (const [index, file] of [...(taker.files ?? [])].entries())
      files.items.add(inItsFolder(file, there[index]?.inFolder))
    field.files = files.files
    noted.set(field, { files: field.files, note: JSON.stringify(there) })
  }
  report('stateChanged', true)
}

/** A form sends this name as it would send the path. */
function inItsFolder(file: File, path: string | undefined): File {
  return path === undefined
    ? file
    : new File([file], path, { type: file.type, lastModified: file.lastModified })
}
