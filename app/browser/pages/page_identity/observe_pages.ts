import type { IconCandidate, SiteIdentityObservation } from '../../../../protocol/site_identity.ts'
import { isWebAddress } from '../../../platform/link_checks.ts'
import { store } from '../../../platform/store.ts'
import { brightnessProvider } from '../../../platform/theme_mode.ts'
import { within } from '../../../platform/time_limit.ts'
import { isObject } from '../../../settings/preferences/preference_formats.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import type { WebViewNews } from '../../../webview/web_view_events.ts'
import { siteIdentityClient } from '../../site_icons/site_identity_client.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { addTabPageService, addTabPluginHandler } from '../../tabs/page_services.ts'
import { type DrawnIcon, drawIcon } from './draw_icon.ts'
import { PageCover } from './page_cover.ts'
import {
  fetchPageAsset,
  type ObservedDocument,
  readFetchedIcon,
  requestPageSnapshot,
} from './page_identity.ts'
import {
  buildPageMetadata,
  coverUrlOf,
  nonBlank,
  type PageSnapshot,
  parseIconCandidates,
} from './read_snapshot.ts'

const taskLimitMs = 3000

/** Learns how the page of a tab looks: its icon, its cover, and what it says about itself. */
export class PageIdentity {
  readonly #tab: BrowserTabRuntime
  readonly cover: PageCover
  #tasks: Promise<unknown> = Promise.resolve()
  #document = {}
  #hasSnapshot = false

  constructor(tab: BrowserTabRuntime) {
    this.#tab = tab
    this.cover = new PageCover(tab)
  }

  get events(): Partial<WebViewNews> {
    return {
      onPageCommitVisible: () => {
        this.#document = {}
        this.#hasSnapshot = false
        this.cover.forget()
      },
      onFaviconChanged: (_, { url }) => {
        // The first one comes with the document, whose own description says more.
        if (url && this.#hasSnapshot) this.#run((document) => this.#showNewIcon(document, url))
      },
      onLoadStop: () => {
        this.#run(async (document) => {
          if (!this.#hasSnapshot) await this.#askForSnapshot(document)
          if (document.isCurrent()) this.cover.onLoaded()
        })
      },
    }
  }

  /** A page describes itself once it is there, but for what costs a request. */
  onSnapshot(snapshot: unknown): void {
    this.#run(async (document) => {
      if (this.#hasSnapshot) return
      const isManifestWorthIt = await this.#lacksIcons(snapshot)
      await this.#observe(document, snapshot)
      if (isManifestWorthIt && document.isCurrent()) this.#run((same) => this.#askForSnapshot(same))
    })
  }

  /** A site that is new and names no large icon may have one in its manifest. */
  async #lacksIcons(snapshot: unknown): Promise<boolean> {
    const declaredIcons = isObject(snapshot) ? parseIconCandidates(snapshot.icons) : []
    if (declaredIcons.some(({ kind }) => kind.startsWith('appleTouchIcon'))) return false
    if (this.#tab.isPrivate) return declaredIcons.every(({ isFallback }) => isFallback)
    const planned = await siteIdentityClient.planFetches({ declaredIcons, ...wantedIcons() })
    return planned !== undefined && planned.length > 0
  }

  /** None for a page that belongs to no site. */
  currentDocument(): ObservedDocument | undefined {
    const { page: view } = this.#tab
    const url = view?.getUrl() ?? ''
    const token = this.#document
    if (!view || !isWebAddress(url)) return undefined
    return { view, url, isCurrent: () => this.#tab.page === view && this.#document === token }
  }

  /** One after the other, so that what a page says last counts. */
  #run(work: (document: ObservedDocument) => Promise<void>): void {
    const document = this.currentDocument()
    if (!document) return
    this.#tasks = this.#tasks
      .then(async () => document.isCurrent() && (await within(taskLimitMs, work(document))))
      .catch((error) => {
        // Where somebody was in private is nobody's business, not even what went wrong there.
        if (!this.#tab.isPrivate) logWarning('page_identity_failed', { scope: 'BrowserPageIdentity', error })
      })
  }

  async #askForSnapshot(document: ObservedDocument): Promise<void> {
    const answer = await requestPageSnapshot(document.view)
    if (answer.ok && document.isCurrent()) await this.#observe(document, answer.value)
  }

  async #observe(document: ObservedDocument, snapshot: unknown): Promise<void> {
    if (!isObject(snapshot) || snapshot.isTopLevel !== true) return
    this.#hasSnapshot = true
    const metadata = buildPageMetadata(document.url, snapshot)
    if (!metadata) return
    const declaredIcons = parseIconCandidates(snapshot.icons)
    const icon = declaredIcons.find(({ isFallback }) => !isFallback) ?? declaredIcons[0]
    this.#tab.update({ faviconUrl: icon?.url })
    if (this.#tab.isPrivate) {
      await this.#keepInTab(document, declaredIcons)
      return
    }
    const aliasUrls = aliasesOf(document, snapshot)
    if (!(await this.#tell(document, { declaredIcons, aliasUrls, metadata }))) return
    this.cover.follow(document, coverUrlOf(snapshot))
  }

  /** The page has changed its icon since it came. */
  async #showNewIcon(document: ObservedDocument, url: string): Promise<void> {
    this.#tab.update({ faviconUrl: url })
    const icon: IconCandidate = { url, kind: 'icon', colorScheme: 'any', isVector: false, isFallback: false }
    // What a script has drawn, such as a number of unread messages, says nothing about the site.
    if (this.#tab.isPrivate || !/^https?:/i.test(url)) return this.#keepInTab(document, [icon])
    await this.#tell(document, { declaredIcons: [icon], aliasUrls: [] })
    if (document.isCurrent()) this.#tab.update({ favicon: undefined })
  }

  async #tell(
    document: ObservedDocument,
    told: Pick<SiteIdentityObservation, 'declaredIcons' | 'aliasUrls' | 'metadata'>,
  ): Promise<boolean> {
    const wanted = wantedIcons()
    const { declaredIcons } = told
    const planned = (await siteIdentityClient.planFetches({ declaredIcons, ...wanted })) ?? []
    const fetchedIcons: SiteIdentityObservation['fetchedIcons'][number][] = []
    for (const icon of planned) {
      if (!document.isCurrent()) return false
      const pictures = await loadIcon(document, icon)
      fetchedIcons.push(...pictures.map((picture) => ({ ...icon, ...picture, mimeType: 'image/png' })))
    }
    if (!document.isCurrent()) return false
    const observation = { ...told, pageUrl: document.url, fetchedIcons, iconKinds: [], ...wanted }
    await siteIdentityClient.observe(observation)
    return document.isCurrent()
  }

  /** The first that can be drawn. Private windows are dark in every theme: icons for light ones come last. */
  async #keepInTab(document: ObservedDocument, icons: readonly IconCandidate[]): Promise<void> {
    const isForLight = ({ colorScheme }: IconCandidate) => Number(colorScheme === 'light')
    for (const icon of icons.toSorted((one, other) => isForLight(one) - isForLight(other))) {
      const pictures = await loadIcon(document, icon)
      if (!document.isCurrent()) return
      const favicon = (pictures.find(({ colorScheme }) => colorScheme === 'dark') ?? pictures[0])?.bytes
      if (favicon) return this.#tab.update({ favicon })
    }
  }
}

async function loadIcon({ view }: ObservedDocument, icon: IconCandidate): Promise<readonly DrawnIcon[]> {
  const file = readFetchedIcon(await fetchPageAsset(view, icon.url))
  return file
    ? drawIcon({ ...file, colorScheme: icon.colorScheme, maskColor: maskColorOf(icon) }, iconPixels())
    : []
}

function maskColorOf({ kind, maskColor }: IconCandidate): string | undefined {
  return kind === 'maskIcon' ? (maskColor ?? '#000') : undefined
}

function wantedIcons() {
  return { iconPixels: iconPixels(), colorScheme: store.get(brightnessProvider) }
}

/** Enough for a tile on this screen. */
function iconPixels(): number {
  return Math.min(Math.max(Math.ceil(devicePixelRatio * 64), 192), 256)
}

/** Whoever has saved the address of a redirect sees the icon of where it leads. */
function aliasesOf({ view, url }: ObservedDocument, snapshot: PageSnapshot): readonly string[] {
  const { list, currentIndex } = view.lastHistoryUpdate?.history ?? {}
  const entry = list?.[currentIndex ?? -1]
  const known = [entry?.originalUrl, entry?.url, nonBlank(snapshot.url)]
  return [...new Set(known)].filter(
    (alias) => alias !== undefined && alias !== url && /^https?:/i.test(alias),
  ) as string[]
}

const identities = new WeakMap<BrowserTabRuntime, PageIdentity>()

export function pageIdentityOf(tab: BrowserTabRuntime): PageIdentity {
  const identity = identities.get(tab) ?? new PageIdentity(tab)
  identities.set(tab, identity)
  return identity
}

addTabPageService((tab) => pageIdentityOf(tab).events)
addTabPluginHandler({
  pluginId: 'browser_page_identity',
  handle: ({ name, payload }, tab) => {
    if (name === 'pageIdentitySnapshot') pageIdentityOf(tab).onSnapshot(payload)
  },
})
