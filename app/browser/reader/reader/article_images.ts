import { fetchPageAsset, readFetchedIcon } from '../../pages/page_identity/page_identity.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'

/** The images of an article, loaded in its page's name: the window itself may not ask every site for them. */
export class ArticleImages {
  readonly #tab: BrowserTabRuntime
  readonly #addresses = new Map<string, Promise<string>>()
  #isReleased = false

  constructor(tab: BrowserTabRuntime) {
    this.#tab = tab
  }

  /** Where the window can show it from. Fails when it can't be had now; another call tries again. */
  find(url: string): Promise<string> {
    const known = this.#addresses.get(url)
    if (known) return known
    const loading = this.#load(url)
    this.#addresses.set(url, loading)
    loading.catch(() => this.#addresses.delete(url))
    return loading
  }

  async #load(url: string): Promise<string> {
    const image = readFetchedIcon(await fetchPageAsset(this.#tab.page, url))
    if (!image || this.#isReleased) throw new Error(`there is no image at ${url}`)
    return URL.createObjectURL(new Blob([image.bytes as BlobPart], { type: image.mimeType ?? '' }))
  }

  release(): void {
    this.#isReleased = true
    for (const address of this.#addresses.values()) address.then(URL.revokeObjectURL, () => {})
  }
}
