import { askBrowser, beginning } from './native.ts'

/** Before and after a request: the site knows the person, and what it sets is there for its pages too. */
const share = (url: string) => askBrowser('shareCookies', [url]).catch(() => {})
const isWeb = (url: string) => /^https?:/i.test(url)

function absolute(address: unknown): string {
  return URL.parse(String(address), globalThis.location?.href)?.href ?? ''
}

/** The extension's own requests carry the person's cookies, which the engine keeps elsewhere. */
export function carryCookies(): void {
  const keys = ['host_permissions', 'optional_host_permissions']
  if (!keys.some((key) => (beginning.manifest[key] as unknown[] | undefined)?.length)) return
  const { fetch } = globalThis
  globalThis.fetch = async (input, init) => {
    const request = input instanceof Request ? input : undefined
    const url = absolute(request?.url ?? input)
    if (!isWeb(url) || (init?.credentials ?? request?.credentials) === 'omit') return fetch(input, init)
    await share(url)
    try {
      return await fetch(input, init)
    } finally {
      void share(url)
    }
  }
  if ('XMLHttpRequest' in globalThis) carryInOlderRequests(XMLHttpRequest.prototype)
}

function carryInOlderRequests(prototype: XMLHttpRequest): void {
  const { open, send, abort } = prototype
  const urls = new WeakMap<XMLHttpRequest, string>()
  prototype.open = function (this: XMLHttpRequest, ...given: unknown[]) {
    urls.delete(this)
    open.apply(this, given as never)
    const url = absolute(given[1])
    // Nobody can wait before one that holds up everything.
    if (given[2] !== false && isWeb(url)) urls.set(this, url)
  }
  prototype.send = function (body) {
    const url = urls.get(this)
    if (url === undefined) return send.call(this, body)
    this.addEventListener('loadend', () => void share(url), { once: true })
    void share(url).then(() => {
      if (urls.get(this) === url) send.call(this, body)
    })
  }
  prototype.abort = function () {
    urls.delete(this)
    abort.call(this)
  }
}
