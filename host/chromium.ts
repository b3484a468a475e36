import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import puppeteer, { type Browser, type Page } from 'puppeteer-core'

/** Where the window's own files come from, as the engine's profile remembers it for good. */
const installOrigin = 'http://vexlan.localhost/'
export const windowOrigin = `isolated-app://${windowId('vexlan')}/`

interface ChromiumOptions {
  readonly profileFolder: string
  readonly assetPort: number
  readonly headless: boolean
  readonly debugPort?: number
}

export function findChromium(): string | undefined {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH
  const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable)
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

export async function launchChromium(options: ChromiumOptions): Promise<Browser> {
  const executablePath = findChromium()
  if (!executablePath) throw new Error('Chromium was not found. Install it, or name it in CHROMIUM_PATH.')
  const { headless, debugPort } = options
  return puppeteer.launch({
    executablePath,
    pipe: true,
    headless,
    defaultViewport: null,
    waitForInitialPage: false,
    userDataDir: options.profileFolder,
    // Muted, the engine would not know which pages play something.
    ignoreDefaultArgs: ['--enable-automation', '--mute-audio'],
    args: [
      // Said explicitly: beside a developer port it would be dropped, and the window can't be opened without it.
      '--remote-debugging-pipe',
      ...(debugPort === undefined ? [] : [`--remote-debugging-port=${debugPort}`]),
      `--host-resolver-rules=MAP vexlan.localhost 127.0.0.1:${options.assetPort}`,
      '--no-startup-window',
      '--disable-background-networking',
      '--disable-sync',
      '--enable-features=IsolatedWebApps,IsolatedWebAppDevMode,ControlledFrame',
      // Chromium refuses to start as root otherwise.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
  })
}

/** Opens the window of ours; the first time in a profile it is installed before. */
export async function openWindow(chromium: Browser): Promise<Page> {
  const engine = await chromium.target().createCDPSession()
  const manifestId = windowOrigin
  try {
    await engine.send('PWA.launch', { manifestId })
  } catch {
    await engine.send('PWA.install', { manifestId, installUrlOrBundleUrl: installOrigin })
    await engine.send('PWA.launch', { manifestId })
  }
  const target = await chromium.waitForTarget(
    (candidate) => candidate.url().startsWith(windowOrigin) && candidate.type() !== 'tab',
  )
  const window = await target.asPage()
  // For a moment the target shows an empty page, which knows nothing of the engine.
  while (!(await addressOf(window)).startsWith(windowOrigin))
    await new Promise((resolve) => setTimeout(resolve, 5))
  return window
}

/** None while the window is between two documents. */
async function addressOf(window: Page): Promise<string> {
  return window.evaluate('location.href').then(String, () => '')
}

/** Gives the window a size, also one that the platform would not let a person choose. */
export async function sizeWindow(
  window: Page,
  { width, height }: { width: number; height: number },
): Promise<void> {
  const session = await window.createCDPSession()
  const { windowId: id } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId: id, bounds: { width, height } })
  const inner = await window.evaluate('[innerWidth, innerHeight]')
  if (String(inner) !== String([width, height])) {
    await window.setViewport({ width, height })
  }
}

/** 32 bytes of our choice and the mark of a development origin, in base32: it keeps the origin stable. */
function windowId(name: string): string {
  const bytes = Buffer.concat([Buffer.alloc(32, name), Buffer.from([0, 0, 2])])
  const bits = Array.from(bytes, (byte) => byte.toString(2).padStart(8, '0')).join('')
  const letters = 'abcdefghijklmnopqrstuvwxyz234567'
  return bits.replace(/.{5}/g, (five) => letters[Number.parseInt(five, 2)] as string)
}
