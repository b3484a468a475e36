import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { Page } from 'puppeteer-core'
import { learningFiles } from '../protocol/host_channels.ts'
import type { ChosenFile } from '../protocol/private_content.ts'
import type { Channels } from './channels.ts'
import type { PrivateContents } from './private_contents.ts'

/** Tells the core where the files lie that a person wants to learn from. The window gets only tokens for them. */
export function serveLearningFiles(
  channels: Channels,
  window: Page,
  { contents, hand }: { readonly contents: PrivateContents; readonly hand: (file: ChosenFile) => void },
): void {
  // A file that is chosen twice is known by the same one.
  const tokens = new Map<string, string>()
  const take = async (path: string, name = basename(path)) => {
    const { size: sizeBytes } = await stat(path)
    const chosen = tokens.getOrInsertComputed(path, () => crypto.randomUUID())
    hand({ chosen, path, name })
    return { token: chosen, name, sizeBytes }
  }
  channels.serve(learningFiles.takeChosen, async (elementId) => {
    const paths = await chosenIn(window, elementId)
    return Promise.all(paths.map((path) => take(path)))
  })
  channels.serve(learningFiles.takeOpen, async ({ path, name }) => {
    const file = contents.fileAt(path)
    return file === undefined ? undefined : take(file, name)
  })
}

/** A file that a script has made lies nowhere: only what the person has chosen has a path. */
async function chosenIn(window: Page, elementId: string): Promise<string[]> {
  const session = await window.createCDPSession()
  try {
    const files = `document.getElementById(${JSON.stringify(elementId)})?.files`
    const { result } = await session.send('Runtime.evaluate', { expression: `${files}?.length ?? 0` })
    const paths: string[] = []
    for (let index = 0; index < Number(result.value); index++) {
      const { result: file } = await session.send('Runtime.evaluate', { expression: `${files}[${index}]` })
      const { path } = await session.send('DOM.getFileInfo', { objectId: file.objectId ?? '' })
      if (path) paths.push(path)
    }
    return paths
  } finally {
    await session.detach()
  }
}
