import { join } from 'node:path'
import type { Browser as Chromium, Page } from 'puppeteer-core'
import type { DocumentWatch } from '../engine/document_watch.ts'
import { ExtensionRuntime } from '../engine/extension_runtime/extension_runtime.ts'
import { guardFrames } from '../engine/extension_runtime/guard_frames.ts'
import { PageEngine } from '../engine/page_engine.ts'
import { readPageScripts } from '../engine/views/page_scripts.ts'
import type { Ground } from './before_window.ts'
import { windowAddress } from './chromium.ts'
import type { BrowserClosing } from './closing_browser.ts'
import { serveClosingWindow } from './closing_window.ts'
import type { EngineLog } from './engine_log.ts'
import type { StartedBrowser } from './running_browser.ts'
import { WindowLink } from './window_link.ts'

interface OpenedWindow {
  readonly chromium: Chromium
  readonly documents: Promise<DocumentWatch>
  readonly window: Page
  readonly engineLog: EngineLog
  readonly closing: BrowserClosing
  readonly isAttacked: () => Promise<boolean>
}

/** Links the window with host and core, and starts what drives the pages in it. */
export async function startPages(
  { options, profile, core: { core, identity, partFolder } }: StartedBrowser,
  { withWindow, link, channels, contents, proxyLogins, telemetry: { log } }: Ground,
  { chromium, documents, window, engineLog, closing, isAttacked }: OpenedWindow,
): Promise<void> {
  const extensions = new ExtensionRuntime({
    chromium,
    channels,
    askCore: core.askExtensions,
    folder: join(profile.temporary, 'extensions'),
    isStopped: options.withoutExtensions ?? false,
  })
  let wasAttacked = false
  const [opened, , pages] = await Promise.all([
    WindowLink.open(
      window,
      { core: (message) => core.receive(message), host: (message) => channels.receive(message) },
      () => void window.goto(windowAddress).catch(() => {}),
    ),
    serveClosingWindow(channels, window, {
      close: closing.close,
      isAttacked,
      onAttacked() {
        log.log('error', 'window_attacked', { scope: 'Host' })
        if (wasAttacked) void extensions.stopAll()
        wasAttacked = true
      },
    }),
    PageEngine.start({
      chromium,
      documents,
      window,
      channels,
      pageScripts: readPageScripts(),
      partFolder,
      engineFolder: profile.engine,
      chosenFilesKey: join(profile.support, 'chosen-files.secret'),
      proxyLogins,
      log: engineLog,
      tellCoreOfDownload: (saving) => core.hand({ saving }),
      offerPicture: (picture) => contents.offer(picture),
      offerFile: (file) => contents.offer({ file }),
      handPictureToCore: (name, picture) => core.hand({ name, file: picture }),
      askUserScripts: core.askUserScripts,
      askSessions: core.askSessions,
      askAnswers: core.askAnswers,
      extensions,
      appVersion: identity.appVersion,
    }),
    guardFrames(chromium, window),
  ])
  withWindow.link = opened
  withWindow.pages = pages
  link.resolve(opened)
}
