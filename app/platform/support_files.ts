import { supportFiles } from '../../protocol/host_channels.ts'
import { callHost } from './host_channels.ts'
import { startRecord } from './start_record.ts'

let textsAtStart = startRecord.known?.texts

/** From now on, and after any change, the files themselves are read. */
export function forgetTextsAtStart(): void {
  textsAtStart = undefined
}

/** The trimmed text of a small file in the support folder. None when there is no such file or it can't be read. */
export async function readSupportTextFile(name: string): Promise<string | undefined> {
  const file = `${name}.txt`
  return (textsAtStart ? textsAtStart[file] : await callHost(supportFiles.read, file))?.trim()
}

/** Replaces the file at once or not at all. Writes of one file keep their order. */
export function writeSupportTextFile(name: string, text: string): Promise<void> {
  forgetTextsAtStart()
  return callHost(supportFiles.write, { name: `${name}.txt`, text })
}
