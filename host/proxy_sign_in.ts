import { proxySignIn } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'
import { ProxyLogins } from './proxy_logins.ts'

/** Asks in the window, for requests that belong to no page. A page that a proxy holds back asks for itself. */
export function serveProxySignIn(channels: Channels): ProxyLogins {
  const logins = new ProxyLogins((question) => channels.call(proxySignIn.onNeeded, question))
  channels.serve(proxySignIn.isNeeded, (proxy) => logins.isWaiting(proxy))
  channels.serve(proxySignIn.find, async ({ host, port, refused }) =>
    logins.loginTo({ kind: 'http', host, port }, refused),
  )
  channels.serve(proxySignIn.answer, ({ proxy, login }) => logins.answer(proxy, login))
  return logins
}
