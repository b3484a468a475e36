import type { AddressInfo, Server } from 'node:net'
import { join } from 'node:path'
import type { Browser as Chromium, Page } from 'puppeteer-core'
import type { DocumentWatch } from '../engine/document_watch.ts'
import { closingWindow, windowKeys } from '../protocol/host_channels.ts'
import { type Ground, layGround } from './before_window.ts'
import type { Browser } from './browser.ts'
import { watchCallsAgainstWindow } from './calls_against_window.ts'
import { type ChromiumProcess, findWindow, openWindow, sizeWindow } from './chromium.ts'
import { BrowserClosing } from './closing_browser.ts'
import { serveDevice } from './device.ts'
import { EngineLog } from './engine_log.ts'
import { EngineWays } from './engine_ways.ts'
import { replaceEngineWindows } from './engine_windows.ts'
import { serveHeroSnapshots } from './hero_snapshots.ts'
import { bringToFront, type IncomingRequests } from './incoming_requests.ts'
import { serveLearningFiles } from './learning_files.ts'
import { serveChosenDocuments } from './local_documents.ts'
import { snapshotFolder } from './local_storage.ts'
import { reviveLostWindow } from './lost_window.ts'
import type { Options } from './options.ts'
import { findFullDisk, type Profile } from './profile.ts'
import { serveResentInput } from './resent_input.ts'
import { serveReservedKeys } from './reserved_keys/reserved_keys.ts'
import type { StartedCore } from './start_core.ts'
import { StartError } from './start_error.ts'
import { serveSystemUi } from './system_ui.ts'
import { afterSecondsAwake } from './time_limit.ts'
import { serveWindowScale } from './window_scale.ts'

/** Far longer than a start takes on a busy machine. */
const startWithinSeconds = 60

export interface StartedBrowser {
  readonly options: Options
  readonly profile: Profile
  /** Where the window's files lie. */
  readonly folder: string
  readonly claim: Server
  readonly incoming: IncomingRequests
  readonly port: Server
  /** For the site on this computer. */
  readonly site: Server
  /** For the feedback service on this computer. */
  readonly feedback: Server
  readonly engine: ChromiumProcess
  readonly core: StartedCore
  /** Its files have been built meanwhile. */
  readonly isWindowNew: boolean | undefined
}

/** Everything around a Chromium that has just been started. The order of the steps decides how soon a page is there. */
export async function runBrowser(started: StartedBrowser): Promise<Browser> {
  const { options, engine } = started
  const ground = layGround(started)
  const { log } = ground.telemetry
  const opening = openWindow(engine.transport)
  opening.catch(() => {})
  const closing = new BrowserClosing(started, ground)
  let isLate = false
  const stopWaiting = afterSecondsAwake(startWithinSeconds, () => {
    isLate = true
    engine.kill()
  })
  try {
    const { chromium, documents } = await connect(engine, ground, closing)
    await opening
    const hasEnded = engine.ended.then(() => Promise.reject(new Error('Chromium has ended')))
    const finding = Promise.race([findWindow(chromium), hasEnded])
    finding.catch(() => {})
    // Until the document is on its way, the engine waits for each of our answers, and afterwards we for the engine.
    await Promise.race([ground.document.firstSent, finding])
    const [{ startPages }, { tellEngineFaults }] = await Promise.all([
      import('./start_pages.ts'),
      import('../engine/views/ignore_if_gone.ts'),
    ])
    tellEngineFaults((error) => log.log('error', 'engine_failed', { scope: 'PageEngine', error }))
    const window = await finding
    const engineLog = new EngineLog(chromium)
    ground.engineWays.resolve(new EngineWays(chromium, window, engineLog))
    const isAttacked = await watchCallsAgainstWindow(chromium)
    closing.follow(window, isAttacked)
    const reload = keepWindow(window, ground, closing)
    serveWithWindow(started, ground, { chromium, window })
    await startPages(started, ground, { chromium, documents, window, engineLog, closing, isAttacked })
    if (options.size) await sizeWindow(window, options.size, options)
    return {
      profile: started.profile,
      chromium,
      processId: engine.processId,
      window,
      reload,
      core: started.core.core,
      channels: ground.channels,
      contents: ground.contents,
      assetPort: (started.port.address() as AddressInfo).port,
      feedbackPort: (started.feedback.address() as AddressInfo).port,
      report(error) {
        if (process.env.VEXLAN_PRINTS_FAULTS) console.error(error)
        log.log('error', 'uncaught_error', { scope: 'Host', error })
      },
      closed: closing.closed,
      close: closing.close,
    }
  } catch (error) {
    ground.link.reject(error)
    ground.engineWays.reject(error)
    const full = findFullDisk(started.profile)
    const hasChromiumEnded = engine.transport.hasEnded
    await closing.close()
    if (full) throw full
    if (!hasChromiumEnded) throw error
    const happened = isLate ? 'has opened no window within a minute' : 'has ended during the start'
    throw new StartError(`Chromium ${happened}. ${engine.lastWords()}`)
  } finally {
    stopWaiting()
  }
}

/** The window's document waits for what is loaded here, and not for the rest. */
async function connect(
  { transport }: ChromiumProcess,
  { withWindow, document }: Ground,
  { close }: BrowserClosing,
): Promise<{ readonly chromium: Chromium; readonly documents: Promise<DocumentWatch> }> {
  const [puppeteer, { watchDocuments }] = await Promise.all([
    // The whole library takes half as long again, and holds thirteen megabytes more.
    import('puppeteer-core/lib/puppeteer/puppeteer-core-browser.js') as unknown as Promise<
      typeof import('puppeteer-core')
    >,
    import('../engine/document_watch.ts'),
  ])
  const chromium = await puppeteer.connect({
    transport,
    defaultViewport: null,
    // For whoever listens to requests, the engine keeps what the window fetches: hundreds of megabytes in a day.
    networkEnabled: false,
    issuesEnabled: false,
  })
  withWindow.chromium = chromium
  const documents = watchDocuments(chromium)
  documents.then(
    () => {
      document.isWatched = true
    },
    () => {},
  )
  chromium.on('disconnected', close)
  return { chromium, documents }
}

/** Brings the window back when its process is lost. Answers what loads it anew. */
function keepWindow(
  window: Page,
  { withWindow, document, channels, telemetry: { log } }: Ground,
  { close }: BrowserClosing,
): () => Promise<void> {
  const reload = async () => {
    withWindow.link?.letGo()
    await window.reload()
  }
  const comeBack = ({ isCalm }: { isCalm: boolean }) => {
    log.log('error', `window_lost isCalm=${isCalm}`, { scope: 'Host' })
    document.isCalmNext = isCalm
    reload().catch(() => {})
  }
  const revive = reviveLostWindow(comeBack, () => {
    log.log('fatal', 'window_given_up', { scope: 'Host' })
    void close()
  })
  window.on('error', revive)
  // Its program still runs, and knows what has just been typed.
  channels.serve(closingWindow.loadAgain, () => void withWindow.link?.storeAll().then(revive))
  return reload
}

function serveWithWindow(
  { profile, incoming, core: { core } }: StartedBrowser,
  { channels, contents }: Ground,
  { chromium, window }: { readonly chromium: Chromium; readonly window: Page },
): void {
  incoming.showWindow = () => bringToFront(window)
  replaceEngineWindows(chromium, {
    open: (url) => void incoming.add({ urls: [url] }, () => {}),
    run: (command) => {
      channels.call(windowKeys.onCommand, command)
      void incoming.showWindow()
    },
  })
  serveDevice(channels, chromium)
  serveSystemUi(channels, window)
  serveHeroSnapshots(channels, window, { contents, folder: join(profile.support, snapshotFolder) })
  serveWindowScale(channels, window)
  serveResentInput(channels, window)
  serveChosenDocuments(channels, window)
  serveLearningFiles(channels, window, { contents, hand: (file) => core.hand(file) })
  serveReservedKeys(channels, chromium, join(profile.temporary, 'reserved_keys'))
}
