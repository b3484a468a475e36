import { channelMethods } from '../wire/wire.ts'

const engineCacheMethod = channelMethods('net.vexlan.browser/engine_cache')

export const engineCache = {
  /** Of all pages, open or not. Cookies and what sites have stored stay. */
  clearAll: engineCacheMethod('clearAll'),
}
