import { open } from 'node:fs/promises'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { Page } from 'puppeteer-core'
import { localDocuments } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'
import { chosenFiles } from './chosen_files.ts'
import type { PrivateContents } from './private_contents.ts'

/** Lets the window read the PDFs of this computer, and no other files. */
export function serveLocalDocuments(channels: Channels, contents: PrivateContents): void {
  channels.serve(localDocuments.find, async (url) => {
    const path = fileURLToPath(url)
    const size = await sizeOfPdf(path).catch(() => undefined)
    return size === undefined ? undefined : { path, isPdf: size > 0 }
  })
  channels.serve(localDocuments.open, async (path) => {
    const size = await sizeOfPdf(path).catch(() => 0)
    return size > 0 ? { path: contents.offer({ file: path }), size } : undefined
  })
}

export function serveChosenDocuments(channels: Channels, window: Page): void {
  channels.serve(localDocuments.allowChoice, async () => {
    const session = await window.createCDPSession()
    await session.send('Runtime.evaluate', { expression: '0', userGesture: true })
    await session.detach()
  })
  channels.serve(localDocuments.findChosen, async (elementId) => {
    const paths = await chosenFiles(window, elementId)
    return paths.map((path) => pathToFileURL(path).href)
  })
}

/** 0 for a file of another kind. */
async function sizeOfPdf(path: string): Promise<number> {
  await using file = await open(path)
  const { buffer } = await file.read(Buffer.alloc(5), 0, 5, 0)
  return buffer.toString('latin1') === '%PDF-' ? (await file.stat()).size : 0
}
