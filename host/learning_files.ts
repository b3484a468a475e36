import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { Page } from 'puppeteer-core'
import { learningFiles } from '../protocol/host_channels.ts'
import type { ChosenFile } from '../protocol/private_content.ts'
import type { Channels } from './channels.ts'
import { chosenFiles } from './chosen_files.ts'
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
    const paths = await chosenFiles(window, elementId)
    return Promise.all(paths.map((path) => take(path)))
  })
  channels.serve(learningFiles.takeOpen, async ({ path, name }) => {
    const file = contents.fileAt(path)
    return file === undefined ? undefined : take(file, name)
  })
}
