import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * The engine keeps what the manifest of our window said when it was installed: its frame, its permissions. To be called
 * before the engine starts; `folder` holds the window's files.
 */
export async function keepInstalledWindowNew(engineFolder: string, folder: string): Promise<void> {
  const manifest = read(join(folder, '.well-known', 'manifest.webmanifest'))
  // Before the first build. What is built now is compared at the next start.
  if (manifest === undefined) return
  const { version } = JSON.parse(manifest) as { version: string }
  const record = join(engineFolder, 'window_version')
  if (read(record) === version) return
  const isInstalled = existsSync(join(engineFolder, 'Default', 'Preferences'))
  // Also where it fails: an engine that can't do it would hold up every start.
  writeFileSync(record, version, { mode: 0o600 })
  if (isInstalled) await (await import('./window_update.ts')).updateWindow(engineFolder, folder)
}

function read(file: string): string | undefined {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return undefined
  }
}
