import { join } from 'node:path'
import type { Browser as Chromium } from 'puppeteer-core'
import type { PageEngine } from '../engine/page_engine.ts'
import { findWaysWith } from '../network/ways.ts'
import { inAppViews, intent } from '../protocol/host_channels.ts'
import { returnUnusedMemory } from '../threads/unused_memory.ts'
import { AssetServer } from './asset_server.ts'
import { Channels } from './channels.ts'
import { serveDefaultBrowser } from './default_browser.ts'
import { serveDeviceIdentity } from './device_identity.ts'
import { DownloadedFiles } from './downloaded_files.ts'
import type { EngineWays } from './engine_ways.ts'
import { serveExternalPrograms } from './external_programs.ts'
import type { IncomingRequests } from './incoming_requests.ts'
import { serveLocalDocuments } from './local_documents.ts'
import { watchMemoryPressure } from './memory_pressure.ts'
import { servePageHttp } from './page_http.ts'
import { PrivateContents } from './private_contents.ts'
import { serveProfileStorage } from './profile_storage.ts'
import { serveProxySignIn } from './proxy_sign_in.ts'
import { serveReleaseNotes } from './release_notes.ts'
import type { StartedBrowser } from './running_browser.ts'
import { serveOnDemand } from './serve_on_demand.ts'
import { feedbackFileName } from './services.ts'
import { serveStartPageImages } from './start_page_images.ts'
import { SupportFiles, serveSupportFiles } from './support_files.ts'
import { Telemetry } from './telemetry/telemetry.ts'
import { serveWindowDocument } from './window_document.ts'
import type { WindowLink } from './window_link.ts'

/** What is there only once the window is. */
interface WithWindow {
  chromium?: Chromium
  link?: WindowLink
  pages?: PageEngine
}

export type Ground = ReturnType<typeof layGround>

/** Everything that works without a window, and all that the window's document needs. */
export function layGround(started: StartedBrowser) {
  const { options, profile, folder, incoming, port, site, feedback } = started
  const { core, identity, services, downloads } = started.core
  const withWindow: WithWindow = {}
  // Core and channels exist before the window, so what they send first waits for its link.
  const link = awaited<WindowLink>()
  const contents = new PrivateContents()
  const channels = new Channels(
    (message) => void link.promise.then((open) => open.send('host', message)),
    (content) => contents.offer(content),
  )
  serveIncomingRequests(channels, incoming)
  const proxyLogins = serveProxySignIn(channels)
  const engineWays = awaited<EngineWays>()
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
  const telemetry = startTelemetry(started, files, channels)
  listenToCore(started, { link: link.promise, contents, downloaded, telemetry, withWindow })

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
  const document = serveWindowDocument(assets, {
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
    channels,
    contents,
    isAlive: () => withWindow.link?.isAlive ?? false,
  })
  return {
    withWindow,
    link,
    engineWays,
    contents,
    channels,
    proxyLogins,
    files,
    telemetry,
    document,
    endWatches() {
      endMemoryWatch()
      endReturning()
    },
    endServers() {
      forgetWays()
      assets.close()
      ownSite.close()
      ownFeedback.close()
    },
  }
}

/** A start that fails says so itself. */
function awaited<T>(): PromiseWithResolvers<T> {
  const resolvers = Promise.withResolvers<T>()
  resolvers.promise.catch(() => {})
  return resolvers
}

function serveIncomingRequests(channels: Channels, incoming: IncomingRequests): void {
  channels.serve(intent.takeInitialUrl, () =>
    incoming.take((url) => channels.call(intent.onUrlReceived, url)),
  )
  channels.serve(inAppViews.request, () =>
    incoming.views.take((next) => channels.call(inAppViews.onRequest, next)),
  )
  channels.serve(inAppViews.report, incoming.views.report)
}

function startTelemetry(
  { profile, folder, engine, core: { named, identity } }: StartedBrowser,
  files: SupportFiles,
  channels: Channels,
): Telemetry {
  const telemetry = new Telemetry({
    supportFolder: profile.support,
    windowFolder: folder,
    files,
    services: named,
    release: identity,
  })
  telemetry.serve(channels)
  void engine.ended.then(({ code, signal }) => {
    if (code !== 0)
      telemetry.log.log('fatal', `chromium_ended code=${code} signal=${signal}`, { scope: 'Host' })
  })
  return telemetry
}

interface CoreListeners {
  readonly link: Promise<WindowLink>
  readonly contents: PrivateContents
  readonly downloaded: DownloadedFiles
  readonly telemetry: Telemetry
  readonly withWindow: WithWindow
}

function listenToCore(
  { core: { core } }: StartedBrowser,
  { link, contents, downloaded, telemetry, withWindow }: CoreListeners,
): void {
  core.listen({
    onMessage: (message) => void link.then((open) => open.send('core', message)),
    onOffered: (path, content) => contents.offerAt(path, content),
    onWish: (wish) =>
      'openable' in wish ? downloaded.note(wish) : withWindow.pages?.stopSaving(wish.stopSaving),
    onReport: telemetry.tellOfActivity,
    onRescued: (context) =>
      telemetry.log.log('warning', 'database_rebuilt', {
        source: 'basalt',
        scope: 'BasaltRuntime',
        context: { ...context },
      }),
    onDied(error) {
      // The log leaves out what an error says: it may name a page.
      if (process.env.VEXLAN_PRINTS_FAULTS) console.error('The core has ended:', error)
      telemetry.log.log('error', 'core_ended', { source: 'basalt', scope: 'BasaltRuntime', error })
    },
  })
}
