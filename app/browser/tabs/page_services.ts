import type { UserScriptDiagnosticEvent } from '../../userscripts/runtime/controller_state.ts'
import { type PluginEventHandler, WebViewJsBridgeRegistry } from '../../userscripts/runtime/plugin_events.ts'
import type { WebViewEvents } from '../../webview/web_view_events.ts'
import type { BrowserTabRuntime } from './browser_tab.ts'

/**
 * What a feature adds to the live pages of tabs: it is asked for its callbacks before each page is created. Several
 * may follow one event; a question of the page goes to the first that answers it.
 */
export type TabPageService = (tab: BrowserTabRuntime) => Partial<WebViewEvents>

const services: TabPageService[] = []

export function addTabPageService(service: TabPageService): void {
  services.push(service)
}

export function pageServiceEvents(tab: BrowserTabRuntime): Partial<WebViewEvents>[] {
  return services.map((service) => service(tab))
}

const pluginHandlers: PluginEventHandler<BrowserTabRuntime>[] = []

/** What a feature does when its plugin in a page tells of something. */
export function addTabPluginHandler(handler: PluginEventHandler<BrowserTabRuntime>): void {
  pluginHandlers.push(handler)
}

export function pluginEventListener(tab: BrowserTabRuntime): (event: UserScriptDiagnosticEvent) => void {
  const registry = new WebViewJsBridgeRegistry(pluginHandlers)
  return (event) => registry.dispatch(event, tab)
}

type Callback = (...details: unknown[]) => unknown

export function joinEvents(parts: readonly Partial<WebViewEvents>[]): Partial<WebViewEvents> {
  const callbacks = Map.groupBy(
    parts.flatMap((part) => Object.entries(part) as [string, Callback][]),
    ([name]) => name,
  )
  const joined = [...callbacks].map(([name, named]) => [
    name,
    (...details: unknown[]) =>
      firstAnswer(
        named.map(([, callback]) => callback),
        details,
      ),
  ])
  return Object.fromEntries(joined)
}

/** Asks the next one only when the one before has nothing to say. */
function firstAnswer([callback, ...others]: readonly Callback[], details: unknown[]): unknown {
  if (!callback) return undefined
  const answer = callback(...details)
  if (answer instanceof Promise) return answer.then((value) => value ?? firstAnswer(others, details))
  return answer ?? firstAnswer(others, details)
}
