/**
 * What `activeTab` stands for: whoever uses an extension in a tab lets it into that page, until the tab shows another
 * site.
 */
export class ActiveTabs {
  readonly #origins = new Map<string, string>()

  grant(extensionId: string, viewId: number, address: string): void {
    this.#origins.set(`${extensionId} ${viewId}`, URL.parse(address)?.origin ?? '')
  }

  covers(extensionId: string, viewId: number, url: URL): boolean {
    return this.#origins.get(`${extensionId} ${viewId}`) === url.origin
  }
}
