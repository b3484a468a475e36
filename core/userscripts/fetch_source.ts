import { readFile, stat } from 'node:fs/promises'
import { FetchedUserScript } from '../../protocol/userscripts.ts'
import { refuse } from './read_script.ts'
import { FileTooLongError, fetchFile, longestFile, StatusError, textOf } from './remote_files.ts'

const { of } = FetchedUserScript

/** For the editor, with the reason when there is nothing to read. */
export async function fetchSource(url: string, file: string | undefined): Promise<FetchedUserScript> {
  if (!/^https?:/i.test(url)) refuse(url)
  try {
    const { content } = file === undefined ? await fetchFile(url, { isUnseen: false }) : await readWhole(file)
    return of.source({ field0: textOf({ content }) })
  } catch (error) {
    if (error instanceof StatusError) return of.refused({ field0: error.status })
    if (error instanceof FileTooLongError) return of.tooLong({ mostMegabytes: longestFile / 1024 / 1024 })
    if (error instanceof TypeError) return of.notText()
    throw error
  }
}

async function readWhole(file: string): Promise<{ readonly content: Uint8Array }> {
  const { size } = await stat(file)
  if (size > longestFile) throw new FileTooLongError()
  return { content: await readFile(file) }
}
