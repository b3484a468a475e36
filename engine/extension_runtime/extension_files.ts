import { readFile } from 'node:fs/promises'
import { join, posix } from 'node:path'
import type { RunningExtension } from '../../protocol/extension_runs.ts'

/** Manifests and scripts name files as they like; nothing outside the extension is ever read. */
export function pathOfFile({ folder }: Pick<RunningExtension, 'folder'>, name: string): string {
  return join(folder, posix.join('/', name.replaceAll('\\', '/')))
}

export function readExtensionFile(extension: RunningExtension, name: string): Promise<string> {
  return readFile(pathOfFile(extension, name), 'utf8').catch(() => {
    throw new Error(`Could not load file: '${name}'.`)
  })
}
