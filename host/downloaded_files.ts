import { createHash } from 'node:crypto'
import { existsSync, mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { downloadedFiles } from '../protocol/downloaded_files.ts'
import type { DownloadWish } from '../protocol/engine_downloads.ts'
import { type Channels, PlatformError } from './channels.ts'
import { folderOfPerson } from './folder_of_person.ts'
import type { Profile } from './profile.ts'
import { startProgram } from './start_program.ts'

/** Opens and shows the files that the core calls downloaded, and no others. */
export class DownloadedFiles {
  readonly #paths = new Set<string>()

  constructor(channels: Channels, folder: string) {
    channels.serve(downloadedFiles.folder, () => folder)
    channels.serve(downloadedFiles.open, ({ path }) => startProgram(...openerOf(this.#checked(path))))
    channels.serve(downloadedFiles.isThere, ({ path }) => this.#paths.has(path) && existsSync(path))
    channels.serve(downloadedFiles.showInFolder, ({ path }) =>
      startProgram(...revealerOf(this.#checked(path))),
    )
  }

  note({ openable, isThere }: Extract<DownloadWish, { openable: string }>): void {
    if (isThere) this.#paths.add(openable)
    else this.#paths.delete(openable)
  }

  #checked(path: string): string {
    if (!this.#paths.has(path) || !existsSync(path))
      throw new PlatformError('missingFile', 'there is no such downloaded file')
    return path
  }
}

type Command = Parameters<typeof startProgram>

function openerOf(path: string): Command {
  if (process.platform === 'darwin') return ['/usr/bin/open', [path]]
  if (process.platform === 'win32') return ['rundll32.exe', ['url.dll,FileProtocolHandler', path]]
  return ['xdg-open', [path]]
}

function revealerOf(path: string): Command {
  if (process.platform === 'darwin') return ['/usr/bin/open', ['-R', path]]
  if (process.platform === 'win32') return ['explorer.exe', [`/select,"${path}"`]]
  return ['xdg-open', [dirname(path)]]
}

/** The person's own folder; beside a profile that they have chosen a place for, it lies there too. */
export function downloadsFolderOf(profile: Profile, isChosen: boolean): string {
  if (isChosen) {
    const folder = join(profile.folder, 'downloads')
    // Ours to make, unlike the person's own, which may lie on a disk that isn't there.
    mkdirSync(folder, { recursive: true })
    return folder
  }
  return systemFolder() ?? profile.documents
}

/** One for each profile, on the disk of the finished files. */
export function partFolderOf(profile: Profile, downloads: string): string {
  const name = createHash('sha256').update(profile.folder).digest('hex').slice(0, 8)
  return join(downloads, `.vexlan-${name}`)
}

function systemFolder(): string | undefined {
  const folders = [folderOfPerson('DOWNLOAD'), join(homedir(), 'Downloads')]
  return folders.find((folder) => existsSync(folder)) ?? folders.find(isMade)
}

/** Not on a disk that isn't there, nor where nobody may write. */
function isMade(folder: string): boolean {
  try {
    mkdirSync(folder)
    return true
  } catch {
    return false
  }
}
