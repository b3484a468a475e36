import { mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { heroSnapshots } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'
import type { PrivateContents } from './private_contents.ts'

const ending = '.png'
const darkFolder = 'dark'

interface SnapshotPlace {
  readonly contents: PrivateContents
  readonly folder: string
}

export function serveHeroSnapshots(
  channels: Channels,
  window: Page,
  { contents, folder }: SnapshotPlace,
): void {
  const pathOf = ({ key, isDark }: { readonly key: string; readonly isDark: boolean }) =>
    join(folder, isDark ? darkFolder : '', Buffer.from(key).toString('base64url') + ending)

  channels.serve(heroSnapshots.take, async () => {
    const session = await window.createCDPSession()
    try {
      const { data } = await session.send('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true })
      return contents.offer(Buffer.from(data, 'base64'))
    } finally {
      await session.detach()
    }
  })

  channels.serve(heroSnapshots.keep, async ({ picture, ...name }) => {
    const file = pathOf(name)
    await mkdir(dirname(file), { recursive: true })
    {
      await using part = await open(`${file}.new`, 'w', 0o600)
      await part.writeFile(picture)
      await part.sync()
    }
    await rename(`${file}.new`, file)
    return contents.offer({ file })
  })

  channels.serve(heroSnapshots.find, async (name) => {
    const file = pathOf(name)
    const found = await stat(file).catch(() => undefined)
    return found?.isFile() ? contents.offer({ file }) : undefined
  })

  channels.serve(heroSnapshots.forget, async (id) => {
    const files = await readdir(folder, { recursive: true }).catch(() => [])
    const ofId = files.filter((file) => keyOf(file).includes(id))
    await Promise.all(ofId.map((file) => rm(join(folder, file), { force: true })))
  })
}

function keyOf(file: string): string {
  const [name = ''] = basename(file).split('.')
  return Buffer.from(name, 'base64url').toString()
}
