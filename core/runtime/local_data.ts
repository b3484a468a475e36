import { rmSync } from 'node:fs'
import { dirname, isAbsolute, join, relative, resolve } from 'node:path'
import { LocalDataClearError, type LocalDataFileKind } from '../../protocol/errors.ts'
import type { ValueOf } from '../../protocol/wire/wire.ts'
import { materialFolderOf } from '../learning/store/material_files.ts'
import { rescueFiles } from '../rescue/rescue_database.ts'
import { fail } from './answers.ts'
import { sealedKeysFile } from './key_vault.ts'

type FileKind = ValueOf<typeof LocalDataFileKind>

/** Deletes the core's own files and the stored page pictures. Downloads and other files of the profile stay. */
export function clearDataFiles(supportFolder: string, dbPath: string): void {
  if (!dbPath.endsWith('.sqlite') || !isInside(supportFolder, dbPath)) {
    fail(LocalDataClearError, LocalDataClearError.of.invalidDatabasePath({ path: dbPath }))
  }
  remove('database', dbPath)
  for (const file of rescueFiles(dbPath)) remove('database', file)
  remove('writeAheadLog', `${dbPath}-wal`)
  remove('sharedMemory', `${dbPath}-shm`)
  remove('database', join(dirname(dbPath), sealedKeysFile))
  remove('database', join(dirname(dbPath), 'extensions'))
  remove('database', materialFolderOf(dbPath))
  remove('agentSetupPreference', join(dirname(dbPath), 'agent_setup_completed_preference.txt'))
}

function remove(fileKind: FileKind, path: string): void {
  try {
    rmSync(path, { force: true, recursive: true })
  } catch (error) {
    const { message } = error as Error
    fail(LocalDataClearError, LocalDataClearError.of.removeFile({ kind: fileKind, path, message }))
  }
}

export function isInside(folder: string, path: string): boolean {
  const way = relative(resolve(folder), resolve(path))
  return way !== '' && !way.startsWith('..') && !isAbsolute(way)
}
