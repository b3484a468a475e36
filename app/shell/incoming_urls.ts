import { intent } from '../../protocol/host_channels.ts'
import { callHost, serveHost } from '../platform/host_channels.ts'
import { isSupportedLinkUrl, isWebScheme } from '../platform/link_checks.ts'
import { logWarning } from '../telemetry/app_logger.ts'
import { siteForLog } from '../telemetry/log_sites.ts'

/** Links under this path lead back into the browser from its maker's site; there is nothing to open for them. */
const makersHost = 'vexlan.example'

const scope = 'IntentNavigation'

/** Opens an address in a new tab in front. Answers false while there is no workspace to open it in. */
export type OpenIncomingUrl = (url: string) => boolean

/** Addresses that other programs hand over. One is held back while the browser can't open tabs yet. */
class IncomingUrls {
  #pending: string | undefined
  #open: OpenIncomingUrl | undefined
  #isSetupCompleted = false

  /** Begins to take addresses from the host. */
  listen(): void {
    serveHost(intent.onUrlReceived, (url) => {
      if (url) this.handle(url)
    })
    void this.#requestNext()
  }

  handle(url: string): void {
    if (!this.#open || !this.#isSetupCompleted) {
      this.#pending = url
      return
    }
    const parsed = URL.parse(url)
    if (!parsed) {
      logWarning(`ignored invalid url=${siteForLog(url)}`, { scope })
      return
    }
    const scheme = parsed.protocol.slice(0, -1)
    if (parsed.host === makersHost && parsed.pathname.startsWith('/app/')) return
    if (scheme.startsWith('wx')) return
    const target = targetOf(url, scheme, parsed)
    if (!target) logWarning(`ignored url without target url=${siteForLog(url)}`, { scope })
    else if (!this.#open(target)) this.#pending = url
  }

  /** Called whenever the browser may have become able to open tabs. */
  ready(state: { open: OpenIncomingUrl | undefined; isSetupCompleted: boolean }): void {
    this.#open = state.open
    this.#isSetupCompleted = state.isSetupCompleted
    this.#flush()
  }

  #flush(): void {
    const url = this.#pending
    this.#pending = undefined
    if (url !== undefined) this.handle(url)
    // The host keeps the other addresses of a command line until this one has found its tab.
    if (url !== undefined && this.#pending === undefined) void this.#requestNext()
  }

  async #requestNext(): Promise<void> {
    const url = await callHost(intent.takeInitialUrl)
    if (!url) return
    this.handle(url)
    if (this.#pending === undefined) await this.#requestNext()
  }
}

export const incomingUrls = new IncomingUrls()

function targetOf(url: string, scheme: string, { searchParams }: URL): string | undefined {
  if (isWebScheme(scheme)) return url
  if (scheme !== 'vexlan') return undefined
  const inner = searchParams.get('url')
  if (inner === null) return isSupportedLinkUrl(url) ? url : undefined
  // Any program may write such a link, so it may lead to web pages only.
  return isWebScheme(URL.parse(inner)?.protocol.slice(0, -1) ?? '') ? inner : undefined
}
