import type { AddressInfo, Server } from 'node:net'
import { join } from 'node:path'
import type { Browser as Chromium } from 'puppeteer-core'
import type { PageEngine as StartedEngine } from '../engine/page_engine.ts'
import { findWaysWith } from '../network/ways.ts'
import { closingWindow, inAppViews, intent, windowKeys } from '../protocol/host_channels.ts'
import { returnUnusedMemory } from '../threads/unused_memory.ts'
import { AssetServer } from './asset_server.ts'
import type { Browser, BrowserEnd } from './browser.ts'
import { watchCallsAgainstWindow } from './calls_against_window.ts'
import { Channels } from './channels.ts'
import {
  type ChromiumProcess,
  findWindow,
  isWindowUninstalled,
  openWindow,
  sizeWindow,
  windowAddress,
} from './chromium.ts'
import { serveClosingWindow } from './closing_window.ts'
import { serveDefaultBrowser } from './default_browser.ts'
import { serveDevice } from './device.ts'
import { serveDeviceIdentity } from './device_identity.ts'
import { DownloadedFiles } from './downloaded_files.ts'
import { EngineLog } from './engine_log.ts'
import { EngineWays } from './engine_ways.ts'
import { replaceEngineWindows } from './engine_windows.ts'
import { serveExternalPrograms } from './external_programs.ts'
import { firstDocument } from './first_document.ts'
import { serveHeroSnapshots } from './hero_snapshots.ts'
import { bringToFront, type IncomingRequests } from './incoming_requests.ts'
import { serveLearningFiles } from './learning_files.ts'
import { serveChosenDocuments, serveLocalDocuments } from './local_documents.ts'
import { snapshotFolder } from './local_storage.ts'
import { reviveLostWindow } from './lost_window.ts'
import { watchMemoryPressure } from './memory_pressure.ts'
import type { Options } from './options.ts'
import { servePageHttp } from './page_http.ts'
import { PrivateContents } from './private_contents.ts'
import { findFullDisk, type Profile } from './profile.ts'
import { serveProfileStorage } from './profile_storage.ts'
import { serveProxySignIn } from './proxy_sign_in.ts'
import { serveReleaseNotes } from './release_notes.ts'
import { requesterOf } from './requester.ts'
import { serveResentInput } from './resent_input.ts'
import { serveReservedKeys } from './reserved_keys/reserved_keys.ts'
import { serveOnDemand } from './serve_on_demand.ts'
import { feedbackFileName } from './services.ts'
import type { StartedCore } from './start_core.ts'
import { StartError } from './start_error.ts'
import { serveStartPageImages } from './start_page_images.ts'
import { SupportFiles, serveSupportFiles } from './support_files.ts'
import { serveSystemUi } from './system_ui.ts'
import { Telemetry } from './telemetry/telemetry.ts'
import { afterSecondsAwake, inTime } from './time_limit.ts'
import { WindowLink } from './window_link.ts'
import { serveWindowScale } from './window_scale.ts'

/** Far longer than a start takes on a busy machine. */
const startWithinSeconds = 60

/** Somebody's will. All others are the engine's own end. */
const endingSignals: ReadonlySet<NodeJS.Signals> = new Set(['SIGHUP', 'SIGINT', 'SIGKILL', 'SIGTERM'])

interface StartedBrowser {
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

/** Everything around a Chromium that has just been started. */
export async function runBrowser(started: StartedBrowser): Promise<Browser> {
  const { options, profile, folder, claim, incoming, port, site, feedback, engine } = started
  const { core, identity, named, services, downloads, partFolder } = started.core

  // Core and channels exist before the window, so what they send first waits for its link.
  const link = Promise.withResolvers<WindowLink>()
  link.promise.catch(() => {})
  const contents = new PrivateContents()
  const channels = new Channels(
    (message) => void link.promise.then((open) => open.send('host', message)),
    (content) => contents.offer(content),
  )
  channels.serve(intent.takeInitialUrl, () =>
    incoming.take((url) => channels.call(intent.onUrlReceived, url)),
  )
  channels.serve(inAppViews.request, () =>
    incoming.views.take((next) => channels.call(inAppViews.onRequest, next)),
  )
  channels.serve(inAppViews.report, incoming.views.report)

  const proxyLogins = serveProxySignIn(channels)
  const engineWays = Promise.withResolvers<EngineWays>()
  engineWays.promise.catch(() => {})
  const forgetWays = findWaysWith({
    waysTo: async (origin) => (await engineWays.promise).waysTo(origin),
    loginTo: (proxy, refused) => proxyLogins.loginTo(proxy, refused),
  })

  const files = new SupportFiles(profile.support)
  serveSupportFiles(channels, files)
  serveStartPageImages(channels, contents, join(profile.support, 'start-page'))
  serveDeviceIdentity(channels, files)
  serveLocalDocuments(channels, contents)
  serveProfileStorage(channels, profile)
  serveDefaultBrowser(channels, profile.folder)
  servePageHttp(channels)
  serveExternalPrograms(channels)
  const endMemoryWatch = watchMemoryPressure(channels)
  const endReturning = returnUnusedMemory()

  const downloaded = new DownloadedFiles(channels, downloads)
  let pages: StartedEngine | undefined

  const telemetry = new Telemetry({
    supportFolder: profile.support,
    windowFolder: folder,
    files,
    services: named,
    release: identity,
  })
  telemetry.serve(channels)
  const { log } = telemetry
  void engine.ended.then(({ code, signal }) => {
    if (code !== 0) log.log('fatal', `chromium_ended code=${code} signal=${signal}`, { scope: 'Host' })
  })

  core.listen({
    onMessage: (message) => void link.promise.then((open) => open.send('core', message)),
    onOffered: (path, content) => contents.offerAt(path, content),
    onWish: (wish) => ('openable' in wish ? downloaded.note(wish) : pages?.stopSaving(wish.stopSaving)),
    onReport: telemetry.tellOfActivity,
    onRescued: (context) =>
      log.log('warning', 'database_rebuilt', {
        source: 'basalt',
        scope: 'BasaltRuntime',
        context: { ...context },
      }),
    onDied(error) {
      // The log leaves out what an error says: it may name a page.
      if (process.env.VEXLAN_PRINTS_FAULTS) console.error('The core has ended:', error)
      log.log('error', 'core_ended', { source: 'basalt', scope: 'BasaltRuntime', error })
    },
  })

  const assets = new AssetServer(folder, port, contents)
  const ownSite = serveOnDemand(site, async () =>
    (await import('../server/site/site.ts')).site(telemetry.receiverHosts),
  )
  const ownFeedback = serveOnDemand(feedback, async () =>
    (await import('../server/feedback/feedback_service.ts')).feedbackService(
      join(profile.support, feedbackFileName),
    ),
  )
  serveReleaseNotes(channels, services.site)
  const document = firstDocument({
    ...identity,
    services,
    receivers: telemetry.receivers,
    skipsIntroductions: options.skipsIntroductions ?? process.env.VEXLAN_SKIPS_INTRODUCTIONS !== undefined,
    supportFolder: profile.support,
    folder,
    files,
    core,
    isWindowNew: started.isWindowNew,
    wantedUrl: incoming.first,
    isWatched: () => areDocumentsWatched,
  })
  let areDocumentsWatched = false
  let openLink: WindowLink | undefined
  let isCalmWanted = false
  const firstSent = Promise.withResolvers<void>()
  assets.answer('/index.html', async (response) => {
    const requester = await requesterOf(response.req.socket)
    if (requester === 'otherUser') return void response.writeHead(403).end()
    // Some keys and menus of the engine load its window anew, and all pages in it would go. Without a new document it
    // keeps the one that it has.
    if (openLink?.isAlive) {
      response.writeHead(204, { 'cache-control': 'no-store' }).end()
      return channels.call(windowKeys.onCommand, 'reload')
    }
    contents.forgetAll()
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' })
    const isCalm = isCalmWanted
    isCalmWanted = false
    response.end(await document({ isCalm, isPrivate: requester === 'sameUser' }))
    firstSent.resolve()
  })

  const opening = openWindow(engine.transport)
  opening.catch(() => {})

  const ended = Promise.withResolvers<BrowserEnd>()
  let chromium: Chromium | undefined
  let isLost = false
  let closing: Promise<void> | undefined
  const close = () => {
    closing ??= (async () => {
      const hasEndedItself = engine.transport.hasEnded
      incoming.close()
      endMemoryWatch()
      endReturning()
      const tooLate = setTimeout(engine.kill, 10_000)
      // Storing has the engine write its cookies down.
      const stored = pages && Promise.all([pages.keepSessionCookies(), pages.storeKeptSessions()])
      if (stored) await inTime(1000, stored).catch(() => {})
      await openLink?.storeAll()
      core.hand({ saving: 'ends' })
      await chromium?.close().catch(() => {})
      engine.transport.close()
      const { signal } = await engine.ended
      clearTimeout(tooLate)
      if (hasEndedItself && signal && !endingSignals.has(signal)) isLost = true
      await Promise.all([core.close(), files.settle()])
      await telemetry.close()
      forgetWays()
      assets.close()
      ownSite.close()
      ownFeedback.close()
      claim.close()
      ended.resolve(isLost ? 'lost' : 'closed')
    })()
    return closing
  }

  let isLate = false
  const stopWaiting = afterSecondsAwake(startWithinSeconds, () => {
    isLate = true
    engine.kill()
  })
  const killed = engine.ended.then(() => Promise.reject(new Error('Chromium has ended')))
  killed.catch(() => {})
  try {
    // The window's document waits for these two, and not for the rest.
    const [{ connect }, { watchDocuments }] = await Promise.all([
      // The whole library takes half as long again, and holds thirteen megabytes more.
      import('puppeteer-core/lib/puppeteer/puppeteer-core-browser.js') as unknown as Promise<
        typeof import('puppeteer-core')
      >,
      import('../engine/document_watch.ts'),
    ])
    chromium = await connect({
      transport: engine.transport,
      defaultViewport: null,
      // For whoever listens to requests, the engine keeps what the window fetches: hundreds of megabytes in a day.
      networkEnabled: false,
      issuesEnabled: false,
    })
    const documents = watchDocuments(chromium)
    documents.then(
      () => {
        areDocumentsWatched = true
      },
      () => {},
    )
    chromium.on('disconnected', close)
    await opening
    const finding = Promise.race([findWindow(chromium), killed])
    finding.catch(() => {})
    // Until the document is on its way, the engine waits for each of our answers, and afterwards we for the engine.
    await Promise.race([firstSent.promise, finding])
    const [{ PageEngine }, { ExtensionRuntime }, { guardFrames }, { readPageScripts }, { tellEngineFaults }] =
      await Promise.all([
        import('../engine/page_engine.ts'),
        import('../engine/extension_runtime/extension_runtime.ts'),
        import('../engine/extension_runtime/guard_frames.ts'),
        import('../engine/views/page_scripts.ts'),
        import('../engine/views/ignore_if_gone.ts'),
      ])
    tellEngineFaults((error) => log.log('error', 'engine_failed', { scope: 'PageEngine', error }))
    const window = await finding
    const engineLog = new EngineLog(chromium)
    engineWays.resolve(new EngineWays(chromium, window, engineLog))
    const isAttacked = await watchCallsAgainstWindow(chromium)
    window.on('close', async () => {
      // With the window the engine deletes what all sites have stored. The next start installs it again, and finds that.
      if (closing === undefined && (await isWindowUninstalled(engine.transport))) engine.kill()
      // It asks before it closes by the person's own will, so this one may have been lost.
      isLost = closing === undefined && (await isAttacked().catch(() => false))
      if (isLost) log.log('error', 'window_lost_to_extension', { scope: 'Host' })
      void close()
    })
    const reload = async () => {
      openLink?.letGo()
      await window.reload()
    }
    const comeBack = ({ isCalm }: { isCalm: boolean }) => {
      log.log('error', `window_lost isCalm=${isCalm}`, { scope: 'Host' })
      isCalmWanted = isCalm
      reload().catch(() => {})
    }
    const revive = reviveLostWindow(comeBack, () => {
      log.log('fatal', 'window_given_up', { scope: 'Host' })
      void close()
    })
    window.on('error', revive)
    // Its program still runs, and knows what has just been typed.
    channels.serve(closingWindow.loadAgain, () => void openLink?.storeAll().then(revive))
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
    const extensions = new ExtensionRuntime({
      chromium,
      channels,
      askCore: core.askExtensions,
      folder: join(profile.temporary, 'extensions'),
      isStopped: options.withoutExtensions ?? false,
    })
    let wasAttacked = false
    const [opened, , pageEngine] = await Promise.all([
      WindowLink.open(
        window,
        { core: (message) => core.receive(message), host: (message) => channels.receive(message) },
        () => void window.goto(windowAddress).catch(() => {}),
      ),
      serveClosingWindow(channels, window, {
        close,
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
        extensions,
        appVersion: identity.appVersion,
      }),
      guardFrames(chromium, window),
    ])
    openLink = opened
    pages = pageEngine
    link.resolve(opened)
    if (options.size) await sizeWindow(window, options.size, options)
    return {
      profile,
      chromium,
      processId: engine.processId,
      window,
      reload,
      core,
      channels,
      contents,
      assetPort: (port.address() as AddressInfo).port,
      feedbackPort: (feedback.address() as AddressInfo).port,
      report(error) {
        if (process.env.VEXLAN_PRINTS_FAULTS) console.error(error)
        log.log('error', 'uncaught_error', { scope: 'Host', error })
      },
      closed: ended.promise,
      close,
    }
  } catch (error) {
    link.reject(error)
    engineWays.reject(error)
    const full = findFullDisk(profile)
    const hasChromiumEnded = engine.transport.hasEnded
    await close()
    if (full) throw full
    if (!hasChromiumEnded) throw error
    const happened = isLate ? 'has opened no window within a minute' : 'has ended during the start'
    throw new StartError(`Chromium ${happened}. ${engine.lastWords()}`)
  } finally {
    stopWaiting()
  }
}
