import type { Browser } from 'puppeteer-core'
import type { WindowCommand } from '../protocol/window_keys.ts'

/** The engine's own screens that we have as well. */
const ownScreens: Readonly<Record<string, WindowCommand>> = {
  'chrome://downloads/': 'showDownloads',
  'chrome://history/': 'showHistory',
  'chrome://settings/clearBrowserData': 'clearBrowsingData',
}

interface Wanted {
  open(url: string): void
  run(command: WindowCommand): void
}

/**
 * Some keys and menus of the engine, those of its developer tools and of text fields among them, open a window of its
 * own with tabs that we know nothing of, and so does a file that is dropped on our bars. What it was to show is shown by
 * us, and it closes.
 */
export function replaceEngineWindows(engine: Browser, wanted: Wanted): void {
  engine.on('targetcreated', (target) => {
    const url = target.url()
    if (target.type() !== 'page' || !/^(https?|file|chrome|chrome-extension|view-source):/.test(url)) return
    target
      .asPage()
      .then((page) => page.close())
      .catch(() => {})
    const command = ownScreens[url]
    if (command) wanted.run(command)
    else if (/^(http|file)/.test(url)) wanted.open(url)
  })
}
