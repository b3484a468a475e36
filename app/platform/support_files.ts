import { supportFiles } from '../../protocol/host_channels.ts'
import { callHost } from './host_channels.ts'

/** The trimmed text of a small file in the support folder. None when there is no such file or it can't be read. */
export async function readSupportTextFile(name: string): Promise<string | undefined> {
  return (await callHost(supportFiles.read, `${name}.txt`))?.trim()
}

/** Replaces the file at once or not at all. Writes of one file keep their order. */
export function writeSupportTextFile(name: string, text: string): Promise<void> {
  return callHost(supportFiles.write, { name: `${name}.txt`, text })
}
