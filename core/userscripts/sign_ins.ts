import type { DownloadCookie } from '../../protocol/downloads.ts'
import { cookieHeader } from '../runtime/cookie_header.ts'

/** Only the sites that scripts have come from hear who asks, whatever else a script requires. */
export class SignIns {
  #byOrigin = new Map<string, readonly DownloadCookie[]>()

  set(sites: readonly { readonly url: string; readonly cookies: readonly DownloadCookie[] }[]): void {
    this.#byOrigin = new Map(sites.map(({ url, cookies }) => [new URL(url).origin, cookies]))
  }

  headersFor(address: string): Record<string, string> {
    const url = new URL(address)
    const cookie = cookieHeader(this.#byOrigin.get(url.origin) ?? [], url)
    return cookie ? { cookie } : {}
  }
}
