import { proxySignIn } from '../../protocol/host_channels.ts'
import type { HttpAuthResponse } from '../../protocol/page_views.ts'
import { callHost } from '../platform/host_channels.ts'
import type { PageElement } from './page_layer.ts'
import { partsOf } from './protection/page_requests.ts'

/**
 * A document asks for the proxy's password itself. One that comes from this machine or a cache asks for none, and then what
 * it loads is the first that the proxy holds back.
 */
export function signInPartsToProxy(element: PageElement): void {
  const given = new Map<string, HttpAuthResponse>()
  partsOf(element).addEventListener('authrequired', (event) => {
    const { isProxy, challenger } = event.response.auth
    if (!isProxy) return
    const { id } = event.request
    const find = async () => {
      const login = await callHost(proxySignIn.find, { ...challenger, refused: given.get(id) })
      if (!login) throw new Error('the person does not sign in')
      given.set(id, login)
      return login
    }
    event.setCredentials(find())
  })
}
