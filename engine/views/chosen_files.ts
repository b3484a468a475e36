import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { mkdir, readFile, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { ChosenFile } from '../../protocol/chosen_files.ts'
import type { PageFrame } from '../../protocol/page_world.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

const objectGroup = 'chosenFiles'
const keyBytes = 32
/** In letters. */
const sealLength = 43

/**
 * Where the files lie that a person has chosen in pages, so that their fields have them again after a restart. The engine
 * itself only repeats what a page's process says, and whoever has taken that over could name any file.
 */
export class ChosenFiles {
  readonly #keyFile: string
  readonly #privateKey = randomBytes(keyBytes)
  #key: Promise<Buffer> | undefined

  constructor(keyFile: string) {
    this.#keyFile = keyFile
  }

  /** Answers with a sealed place for each, or with nothing. */
  async note(view: LiveView, chosen: readonly ChosenFile[], frame: PageFrame): Promise<readonly string[]> {
    // Any site can have such a frame.
    if (frame.origin === 'null') return []
    const { session, objectIds } = await this.#inQuestion(view, frame)
    const found = objectIds.map((objectId) => session.send('DOM.getFileInfo', { objectId }))
    const paths = (await Promise.all(found)).map(({ path }) => path)
    await session.send('Runtime.releaseObjectGroup', { objectGroup }).catch(ignoreIfGone)
    const areTheirs = await Promise.all(paths.map((path, index) => isSameFile(path, chosen[index])))
    if (!areTheirs.every(Boolean)) return []
    const key = await this.#keyOf(view)
    return paths.map((path) => sealOf(path, frame, key) + path)
  }

  /** Answers with those that are still there. */
  async give(view: LiveView, places: readonly string[], frame: PageFrame): Promise<readonly string[]> {
    const key = await this.#keyOf(view)
    const areThere = await Promise.all(
      places.map((place) => isSealed(place, frame, key) && isFile(place.slice(sealLength))),
    )
    const given = places.filter((_, index) => areThere[index])
    const { session, objectIds } = await this.#inQuestion(view, frame)
    const [objectId] = objectIds
    if (objectId === undefined || given.length === 0) return []
    await session.send('DOM.setFileInputFiles', {
      files: given.map((place) => place.slice(sealLength)),
      objectId,
    })
    await session.send('Runtime.releaseObjectGroup', { objectGroup }).catch(ignoreIfGone)
    return given
  }

  #inQuestion({ worlds }: LiveView, { frameId }: PageFrame): ReturnType<typeof worlds.askForElements> {
    return worlds.askForElements('filesInQuestion', frameId, objectGroup)
  }

  async #keyOf({ settings }: LiveView): Promise<Buffer> {
    if (settings.current.incognito) return this.#privateKey
    this.#key ??= readKey(this.#keyFile)
    return this.#key
  }
}

/** Without a disk it is as good as long as the browser runs. */
async function readKey(file: string): Promise<Buffer> {
  const known = await readFile(file).catch(() => undefined)
  if (known?.length === keyBytes) return known
  const made = randomBytes(keyBytes)
  const writing = mkdir(dirname(file), { recursive: true })
  await writing.then(() => writeFile(file, made, { mode: 0o600, flush: true })).catch(() => {})
  return made
}

function sealOf(path: string, { origin }: PageFrame, key: Buffer): string {
  const seal = createHmac('sha256', key).update(JSON.stringify([origin, path]))
  return seal.digest('base64url')
}

function isSealed(place: string, frame: PageFrame, key: Buffer): boolean {
  const told = Buffer.from(place.slice(0, sealLength))
  const seal = Buffer.from(sealOf(place.slice(sealLength), frame, key))
  return told.length === seal.length && timingSafeEqual(told, seal)
}

/** Nobody guesses to the millisecond when a file was written. */
async function isSameFile(path: string, told: ChosenFile | undefined): Promise<boolean> {
  const found = path === '' ? undefined : await stat(path).catch(() => undefined)
  if (!found || !told) return false
  return found.size === told.size && Math.abs(found.mtimeMs - told.lastModified) < 1
}

async function isFile(path: string): Promise<boolean> {
  return (await stat(path).catch(() => undefined))?.isFile() ?? false
}
