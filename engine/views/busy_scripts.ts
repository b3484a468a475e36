import { setTimeout } from 'node:timers/promises'
import type { Channels } from '../../host/channels.ts'
import { pageViewCommands as commands } from '../../protocol/page_views.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

const endingMs = 10_000

/** Frees pages from scripts that let nothing else run. */
export function serveBusyScripts(channels: Channels, views: ReadonlyMap<number, LiveView>): void {
  channels.serve(commands.endBusyScript, async ({ viewId, patienceMs, sparesOthers }) => {
    const view = views.get(viewId)
    if (!view || (sparesOthers && [...views.values()].some((other) => mayKeepBusy(other, view)))) return
    const { session } = view
    const isFree = session.send('Runtime.evaluate', { expression: '0' }).then(() => true, ignoreIfGone)
    if ((await Promise.race([isFree, setTimeout(patienceMs, false)])) !== false) return
    const isEnded = session.send('Runtime.terminateExecution').catch(ignoreIfGone)
    await Promise.race([isEnded, setTimeout(endingMs)])
  })
}

/** Pages of one site may share a process, and the engine ends whatever runs there. */
function mayKeepBusy(other: LiveView, view: LiveView): boolean {
  return other !== view && !other.isFrozen && roughSite(other.address) === roughSite(view.address)
}

/** Takes some sites for one that are not, never the other way round. */
function roughSite(address: string): string | undefined {
  return URL.parse(address)?.hostname.split('.').slice(-2).join('.')
}
