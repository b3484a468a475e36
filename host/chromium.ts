import { execFile, spawn } from 'node:child_process'
import { rmSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import type { Browser, Page } from 'puppeteer-core'
import { openingHost } from '../protocol/opening_address.ts'
import { ownSiteHost } from '../protocol/services.ts'
import { removeEngineIcons } from './engine_icons.ts'
import { prepareEnginePreferences } from './engine_preferences.ts'
import { findChromium } from './find_chromium.ts'
import { watchOverChromium } from './left_chromium.ts'
import type { Options } from './options.ts'
import { PipeTransport } from './pipe_transport.ts'
import { StartError } from './start_error.ts'
import { wantedLanguages } from './system_languages.ts'

/** Where the window's own files come from, as the engine's profile remembers it for good. */
const installOrigin = 'http://vexlan.localhost/'
export const windowOrigin = `isolated-app://${windowId('vexlan')}/`
export const windowAddress = `${windowOrigin}index.html`

/** Stand before the system's tools of the same names. */
const silencedTools = fileURLToPath(new URL('silenced_tools', import.meta.url))

interface ChromiumOptions {
  readonly profileFolder: string
  readonly environment: NodeJS.ProcessEnv
  /** Of its own menus and notices and first of pages, as the system names it. By default it is the system's. */
  readonly language?: string | undefined
  readonly assetPort: number
  readonly sitePort: number
  readonly headless: boolean
  readonly debugPort: number | undefined
  /**
   * The tabs stand in the title bar, and only the engine's buttons lie on it. Its own bar has a menu that could remove
   * our window, and with it the cookies of all sites.
   */
  readonly hasOwnFrame: boolean
}

/** Zero when it has ended by itself, or because it was asked to. */
interface ChromiumEnd {
  readonly code: number | null
  readonly signal: NodeJS.Signals | null
}

export interface ChromiumProcess {
  readonly transport: PipeTransport
  readonly processId: number
  /** Resolves when nothing of it runs any more, and its profile is free. */
  readonly ended: Promise<ChromiumEnd>
  /** What it has said last, for a person who must find out why it doesn't start. */
  lastWords(): string
  kill(): void
}

export function startChromium(options: ChromiumOptions): ChromiumProcess {
  const executablePath = findChromium()
  if (!executablePath)
    throw new StartError('Chromium was not found. Install it, or name it in CHROMIUM_PATH.')
  prepareEnginePreferences(options.profileFolder, { windowOrigin, hasOwnFrame: options.hasOwnFrame })
  // Dumps of crashed pages name their sites, also private ones. Without what writes them, no page has sound or a camera.
  const dumps = join(options.profileFolder, 'dumps')
  // What somebody has typed into the window, also what they have deleted since. Nothing is restored from it.
  const typedTexts = join(options.profileFolder, 'Default', 'Sessions')
  const removeTraces = () => {
    for (const folder of [dumps, typedTexts]) rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  }
  removeTraces()
  const running = spawn(executablePath, chromiumArguments(options), {
    // The protocol goes through the last two. When they close, however this process ends, Chromium ends too.
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // Else Ctrl+C in the terminal would end it before it has put its profile in order.
    detached: process.platform !== 'win32',
    env: {
      ...options.environment,
      ...(options.language && { LANGUAGE: options.language }),
      // Which of several forms a Chinese sign has where its page doesn't say.
      ...(process.platform === 'linux' && {
        FC_LANG: wantedLanguages(process.env, options.language).join(':'),
      }),
      PATH: `${silencedTools}${delimiter}${options.environment.PATH}`,
      BREAKPAD_DUMP_LOCATION: dumps,
    },
  })
  let lastWords = ''
  running.stderr?.setEncoding('utf8').on('data', (text: string) => {
    lastWords = (lastWords + text).slice(-20_000)
  })
  const ended = new Promise<ChromiumEnd>((resolve) => {
    running.once('exit', (code, signal) => resolve({ code, signal }))
    running.once('error', (error) => {
      lastWords = error.message
      resolve({ code: null, signal: null })
    })
  })
  void ended.then(removeTraces).catch(() => {})
  const processId = running.pid as number
  if (processId !== undefined) void ended.then(watchOverChromium(processId))
  const [, , , toChromium, fromChromium] = running.stdio as unknown as [null, null, null, Writable, Readable]
  return {
    transport: new PipeTransport(toChromium, fromChromium),
    processId,
    ended,
    lastWords: () => lastWords.replace(chatter, '').trim().slice(-2000),
    kill: () => running.kill('SIGKILL'),
  }
}

/** What it says on many computers without coming to harm. */
const chatter = /^\[[\d:/.]+:(INFO|WARNING|ERROR:(dbus|content\/browser\/isolated_origin)).*\n/gm

/**
 * Where file names are no Unicode, Chromium waits for ever for a profile whose path has other letters than English. A
 * single locale that is only named undoes all others, so the language goes where nothing has to be installed for it.
 */
export async function withUnicode(env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
  const { LANGUAGE, LC_ALL, LC_CTYPE, LC_MESSAGES, LANG } = env
  if (process.platform !== 'linux') return env
  if (/utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '') && (await isLocaleInstalled(env))) return env
  return { ...env, LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG, LC_ALL: 'C.UTF-8' }
}

/** One that is only named counts as none. */
function isLocaleInstalled(env: NodeJS.ProcessEnv): Promise<boolean> {
  return new Promise((resolve) =>
    execFile('locale', ['charmap'], { env }, (error, stdout, stderr) =>
      resolve(error?.code === 'ENOENT' || (/utf-?8/i.test(stdout) && stderr === '')),
    ),
  )
}

function chromiumArguments(options: ChromiumOptions): string[] {
  const { profileFolder, assetPort, sitePort, headless, debugPort, language } = options
  const hosts = [
    `MAP vexlan.localhost 127.0.0.1:${assetPort}`,
    `MAP ${ownSiteHost} 127.0.0.1:${sitePort}`,
    `MAP ${openingHost}* ~NOTFOUND`,
  ]
  return [
    `--user-data-dir=${profileFolder}`,
    '--remote-debugging-pipe',
    // Lets us load our own extensions, and nobody else: only this pipe can ask for it.
    '--enable-unsafe-extension-debugging',
    ...(debugPort === undefined ? [] : [`--remote-debugging-port=${debugPort}`]),
    ...(headless ? ['--headless=new', '--hide-scrollbars'] : []),
    ...(process.platform === 'linux' || language
      ? [`--accept-lang=${wantedLanguages(process.env, language)}`]
      : []),
    `--host-resolver-rules=${hosts}`,
    '--no-startup-window',
    // Else the engine takes the Chrome Web Store for its own and refuses it to every page element.
    '--apps-gallery-url=https://none.invalid/',
    // How many frames the window waits for a page's answer to a new size or scale. Four, as by default, are seen.
    '--deadline-to-synchronize-surfaces=1',
    '--no-first-run',
    '--no-default-browser-check',
    // It would complain at each start of the databases that we keep it from writing.
    '--noerrdialogs',
    // Nothing is reported or fetched that the person has not asked for.
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-breakpad',
    '--metrics-recording-only',
    '--disable-default-apps',
    '--disable-component-extensions-with-background-pages',
    // Chromium's own requests for updates and for accounts go nowhere; pages are not concerned.
    '--component-updater=url-source=http://127.0.0.1:9/',
    '--gaia-url=http://127.0.0.1:9',
    // These are decided by the window, which asks the person itself.
    '--disable-popup-blocking',
    '--disable-prompt-on-repost',
    '--disable-hang-monitor',
    // The protocol's pipe makes every page believe that no person is here, and many sites then let nobody in. And a page
    // that opens a small window of its own would hang: none ever comes. Nor may pages open files by themselves here: those that
    // know it give them as downloads.
    '--disable-blink-features=AutomationControlled,DocumentPictureInPictureAPI,FileSystemAccessLocal',
    // No small window comes for a film either. A page that knows it offers no button for one.
    '--blink-settings=pictureInPictureEnabled=false',
    // The network needs no process of its own, which every start would wait for.
    // Without the last one, the engine's viewer for the PDFs inside pages stays black in ours.
    '--enable-features=IsolatedWebApps,IsolatedWebAppDevMode,ControlledFrame,ControlledFrameWebRequestSecurityInfo,NetworkServiceInProcess2,UnframedIwa,PdfOopif',
    // The process held ready for the next page is never used: views live in partitions of their own.
    // The last two keep a frame's target the same while the protocol holds it.
    // The first keeps memory that has been freed, eight megabytes in the window alone, and makes no page faster.
    // PDFs in pages would offer to be saved at the engine's maker.
    '--disable-features=PartitionAllocLargeThreadCacheSize,NetworkTimeServiceQuerying,Translate,MediaRouter,OptimizationHints,AcceptCHFrame,SpareRendererForSitePerProcess,ProcessPerSiteUpToMainFrameThreshold,IsolateSandboxedIframes,PdfSaveToDrive',
    // Chromium refuses to start as root otherwise.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}

/** Opens the window of ours; the first time in a profile it is installed before. */
export async function openWindow(transport: PipeTransport): Promise<void> {
  const manifestId = windowOrigin
  try {
    await transport.ask('PWA.launch', { manifestId })
  } catch {
    await transport
      .ask('PWA.install', { manifestId, installUrlOrBundleUrl: installOrigin })
      .catch(({ message }: Error) => {
        throw new StartError(
          `This Chromium doesn't open the window: it is too old, or its administrator forbids it. ${message}`,
        )
      })
    await removeEngineIcons().catch(() => {})
    await transport.ask('PWA.launch', { manifestId })
  }
}

/** The menu in the engine's title bar can do that. */
export async function isWindowUninstalled(transport: PipeTransport): Promise<boolean> {
  return transport.ask('PWA.getOsAppState', { manifestId: windowOrigin }).then(
    () => false,
    () => true,
  )
}

export async function findWindow(chromium: Browser): Promise<Page> {
  const target = await chromium.waitForTarget(
    (candidate) => candidate.url().startsWith(windowOrigin) && candidate.type() !== 'tab',
    { timeout: 0 },
  )
  const window = await target.asPage()
  // For a moment the target shows an empty page, which knows nothing of the engine.
  for (;;) {
    const address = await addressOf(window)
    if (address.startsWith(windowOrigin)) return window
    if (address.startsWith('chrome-error:')) throw new StartError("The window's files can't be read.")
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
}

/** None while the window is between two documents. */
async function addressOf(window: Page): Promise<string> {
  return window.evaluate('location.href').then(String, () => '')
}

/**
 * Gives the window a size. On a display a person may change it afterwards. Without one its content gets exactly this
 * size, also where the platform would not let a person choose it.
 */
export async function sizeWindow(
  window: Page,
  { width, height }: { width: number; height: number },
  { headless, screenshot }: Pick<Options, 'headless' | 'screenshot'>,
): Promise<void> {
  const session = await window.createCDPSession()
  const { windowId: id, bounds } = await session.send('Browser.getWindowForTarget')
  // One that fills the screen, as the last start has left it, takes no size.
  if (bounds.windowState !== 'normal')
    await session.send('Browser.setWindowBounds', { windowId: id, bounds: { windowState: 'normal' } })
  const give = (bounds: { width: number; height: number }) =>
    session.send('Browser.setWindowBounds', { windowId: id, bounds })
  const read = async () => (await window.evaluate('[innerWidth, innerHeight]')) as [number, number]
  await give({ width, height })
  if (headless && screenshot !== undefined) {
    // A size that is only pretended is also that of the first page, which is there by now and has less room.
    const [innerWidth, innerHeight] = await read()
    await give({ width: 2 * width - innerWidth, height: 2 * height - innerHeight })
    await window.evaluate(untilSized(width, height))
  }
  await session.detach()
  if (headless && String(await read()) !== String([width, height]))
    await window.setViewport({ width, height })
}

/** The window hears of its new size a moment later. */
const untilSized = (width: number, height: number) => `new Promise((resolve) => {
  const look = () => innerWidth === ${width} && innerHeight === ${height} && resolve()
  addEventListener('resize', look)
  setTimeout(resolve, 200)
  look()
})`

/** 32 bytes of our choice and the mark of a development origin, in base32: it keeps the origin stable. */
function windowId(name: string): string {
  const bytes = Buffer.concat([Buffer.alloc(32, name), Buffer.from([0, 0, 2])])
  const bits = Array.from(bytes, (byte) => byte.toString(2).padStart(8, '0')).join('')
  const letters = 'abcdefghijklmnopqrstuvwxyz234567'
  return bits.replace(/.{5}/g, (five) => letters[Number.parseInt(five, 2)] as string)
}
