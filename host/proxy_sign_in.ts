import { authorityOf } from '../network/open_line.ts'
import { waysTo } from '../network/ways.ts'
import { proxySignIn } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'
import { ProxyLogins } from './proxy_logins.ts'

/** Asks in the window, for requests that belong to no page. A page that a proxy holds back asks for itself. */
export function serveProxySignIn(channels: Channels): ProxyLogins {
  const logins = new ProxyLogins((question) => channels.call(proxySignIn.onNeeded, question))
  channels.serve(proxySignIn.isNeeded, (proxy) => logins.isWaiting(proxy))
  const proxyTo = async (url: string) => {
    const [way] = await waysTo(new URL(url))
    return way?.kind === 'direct' ? undefined : way
  }
  channels.serve(proxySignIn.isOnWayTo, async (url) => (await proxyTo(url)) !== undefined)
  channels.serve(proxySignIn.isDoneFor, async (url) => {
    const proxy = await proxyTo(url)
    return proxy !== undefined && logins.known(`http://${authorityOf(proxy)}`) !== undefined
  })
  channels.serve(proxySignIn.find, async ({ host, port, refused }) =>
    logins.loginTo({ kind: 'http', host, port }, refused),
  )
  channels.serve(proxySignIn.answer, ({ proxy, login }) => logins.answer(proxy, login))
  return logins
}
