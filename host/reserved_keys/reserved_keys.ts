import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser, Target } from 'puppeteer-core'
import { windowKeys } from '../../protocol/host_channels.ts'
import { isRepeated, type WindowCommand } from '../../protocol/window_keys.ts'
import type { Channels } from '../channels.ts'
import {
  extensionFiles,
  extensionId,
  extensionKeys,
  inTools,
  listExtensionFiles,
  listExtensionId,
  listKeys,
  pressedBinding,
} from './key_extension.ts'

/** Two presses of a person's are never so close; a key that is held down gives more than that. */
const heldMs = 80

/** A system without memory may have ended it. */
const restartAfterMs = 1000

/** Tells the window of its reserved keys, whatever the page in front does with them. `folder` is the extension's. */
export function serveReservedKeys(channels: Channels, engine: Browser, folder: string): void {
  let loading: Promise<void> | undefined
  let last = { key: '', atMs: 0 }
  const press = (key: string) => {
    if (key.startsWith(inTools)) {
      const command = extensionKeys.get(key.slice(inTools.length))
      if (command === 'closeTab') closeToolsInFront(engine).catch(() => {})
      return
    }
    const command = (extensionKeys.get(key) ?? listKeys.get(key)) as WindowCommand
    const atMs = performance.now()
    const isHeld = last.key === key && atMs - last.atMs < heldMs
    last = { key, atMs }
    if (!isHeld || isRepeated(command)) channels.call(windowKeys.onCommand, command)
  }
  // A window that has loaded anew asks once more.
  channels.serve(windowKeys.reserve, () => {
    loading ??= loadExtension(engine, folder, press)
    return loading
  })
  let switching: Promise<unknown> = Promise.resolve()
  let isLoaded = false
  channels.serve(windowKeys.takeKeysOfList, (isOpen) => {
    switching = switching
      .then(async () => {
        if (!isLoaded) await load(engine, `${folder}_of_lists`, listExtensionFiles)
        isLoaded = true
        const worker = engine.targets().find((target) => isWorkerOf(extensionId, target))
        // One that was switched off stays so in the next start.
        await (await worker?.worker())?.evaluate(
          `chrome.management.setEnabled('${listExtensionId}', ${isOpen})`,
        )
      })
      .catch(() => {})
  })
}

async function loadExtension(engine: Browser, folder: string, press: (key: string) => void): Promise<void> {
  engine.on('targetcreated', (target) => {
    if (isWorkerOf(extensionId, target) || isWorkerOf(listExtensionId, target))
      listen(target, press).catch(() => {})
  })
  await load(engine, folder, extensionFiles)
  // It ends with its process alone, and the engine starts neither again.
  engine.on('targetdestroyed', (target) => {
    if (!isWorkerOf(extensionId, target)) return
    setTimeout(() => load(engine, folder, extensionFiles).catch(() => {}), restartAfterMs).unref()
  })
}

async function load(engine: Browser, folder: string, files: Readonly<Record<string, string>>): Promise<void> {
  mkdirSync(folder, { recursive: true })
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content)
  const session = await engine.target().createCDPSession()
  await session.send('Extensions.loadUnpacked', { path: folder })
  await session.detach()
}

function isWorkerOf(extension: string, target: Target): boolean {
  return target.type() === 'service_worker' && URL.parse(target.url())?.host === extension
}

/** As long as somebody listens, the engine lets the worker live. */
async function listen(worker: Target, press: (key: string) => void): Promise<void> {
  const session = await worker.createCDPSession()
  session.on('Runtime.bindingCalled', ({ payload }) => press(payload))
  await session.send('Runtime.addBinding', { name: pressedBinding })
}

async function closeToolsInFront(engine: Browser): Promise<void> {
  for (const target of engine.targets()) {
    if (target.type() !== 'page' || !target.url().startsWith('devtools:')) continue
    const tools = await target.asPage()
    if (await tools.evaluate('document.hasFocus()')) await tools.close()
  }
}
