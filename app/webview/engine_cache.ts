import { engineCache } from '../../protocol/web_view/web_view.ts'
import { callHost } from '../platform/host_channels.ts'

/** Pictures, scripts and pages that the engine has put aside, those of private tabs too. Nobody is signed out. */
export function clearWebEngineCache(): Promise<void> {
  return callHost(engineCache.clearAll)
}
