import { store } from '../../../platform/store.ts'
import { siteIdentityClient } from '../../site_icons/site_identity_client.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { fetchPageAsset, type ObservedDocument, readFetchedCover } from './page_identity.ts'

/** Whoever only passes through costs nothing. */
const delayMs = 2000

/** The picture by which a page wants to be known. It is loaded for pages that somebody stays on, or saves. */
export class PageCover {
  readonly #tab: BrowserTabRuntime
  #known: { readonly document: ObservedDocument; readonly url: string } | undefined
  #isLoaded = false
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(tab: BrowserTabRuntime) {
    this.#tab = tab
    let wasShown = false
    const stopFollowing = store.sub(tab.stateProvider, () => {
      if (tab.isPageShown !== wasShown) this.#schedule()
      wasShown = tab.isPageShown
    })
    tab.lifetime.addEventListener('abort', stopFollowing)
  }

  forget(): void {
    clearTimeout(this.#timer)
    this.#known = undefined
    this.#isLoaded = false
  }

  follow(document: ObservedDocument, url: string | undefined): void {
    this.#known = url === undefined ? undefined : { document, url }
    this.#schedule()
  }

  onLoaded(): void {
    this.#isLoaded = true
    this.#schedule()
  }

  #schedule(): void {
    clearTimeout(this.#timer)
    if (!this.#known || !this.#isLoaded || !this.#tab.isPageShown) return
    this.#timer = setTimeout(() => void this.#load(), delayMs)
  }

  async #load(): Promise<void> {
    const known = this.#known
    if (!known?.document.isCurrent() || !this.#tab.isPageShown) return
    if (!(await siteIdentityClient.hasFreshCover(known.url))) await this.#store({ isPinned: false })
  }

  get pageUrl(): string | undefined {
    return this.#known?.document.url
  }

  /** The page was saved. */
  async pin(): Promise<void> {
    const known = this.#known
    if (!known?.document.isCurrent()) return
    if (!(await siteIdentityClient.setCoverPinned(known.url, true))) await this.#store({ isPinned: true })
  }

  async #store({ isPinned }: { isPinned: boolean }): Promise<void> {
    if (!this.#known) return
    const { document, url: coverUrl } = this.#known
    const image = readFetchedCover(await fetchPageAsset(document.view, coverUrl))
    if (image === 'givenUp' || !document.isCurrent()) return
    await siteIdentityClient.observeCover({ coverUrl, pageUrl: document.url, image, isPinned })
  }
}

/** What is saved keeps its cover; what is no longer saved may lose it. */
export async function pinCoverOfPage(
  url: string,
  { isPinned, cover }: { readonly isPinned: boolean; readonly cover: PageCover | undefined },
): Promise<void> {
  if (isPinned && cover?.pageUrl === url) return cover.pin()
  const metadata = await siteIdentityClient.getPageMetadata(url)
  const coverUrl = metadata?.openGraphImageUrl ?? metadata?.twitterImageUrl
  if (coverUrl !== undefined) await siteIdentityClient.setCoverPinned(coverUrl, isPinned)
}
