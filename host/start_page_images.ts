import { appendFile, mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { startPageImages } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'
import type { PrivateContents } from './private_contents.ts'

const ending = '.part'

/** Keeps the pictures that the person has chosen for the start page as they were, however large. */
export function serveStartPageImages(channels: Channels, contents: PrivateContents, folder: string): void {
  const pathOf = (name: string) => {
    if (!/^\d+\.(png|jpe?g|webp)$/i.test(name)) throw new Error('not a picture of the start page')
    return join(folder, name)
  }

  channels.serve(startPageImages.write, async ({ name, piece, isLast }) => {
    const path = pathOf(name)
    await mkdir(folder, { recursive: true })
    await appendFile(path + ending, piece, { mode: 0o600 })
    if (!isLast) return
    {
      await using file = await open(path + ending, 'r+')
      await file.sync()
    }
    await rename(path + ending, path)
  })

  channels.serve(startPageImages.offer, async (name) => {
    const file = pathOf(name)
    const found = await stat(file).catch(() => undefined)
    return found?.isFile() ? contents.offer({ file }) : undefined
  })

  channels.serve(startPageImages.keepOnly, async (name) => {
    const names = await readdir(folder).catch(() => [])
    const others = names.filter((each) => each !== name)
    await Promise.all(others.map((other) => rm(join(folder, other), { force: true })))
  })
}
