import type { PageFrame } from '../../../protocol/page_world.ts'
import { isObject } from '../../settings/preferences/preference_formats.ts'
import { parseDiagnosticEvent, type UserScriptDiagnosticEvent } from './controller_state.ts'

/** An event as a page sent it. Whether it came from the page itself or a frame in it, the engine says. */
export function receivePluginEvent(
  value: unknown,
  { isMainFrame }: PageFrame,
): UserScriptDiagnosticEvent | undefined {
  const event = parseDiagnosticEvent(value)
  if (!event || !isObject(event.payload)) return event
  return { ...event, payload: { ...event.payload, isTopLevel: isMainFrame } }
}

/** What a feature does with the events of its page plugin. */
export interface PluginEventHandler<Context> {
  readonly pluginId: string
  handle(event: UserScriptDiagnosticEvent, context: Context): void
}

export class WebViewJsBridgeRegistry<Context> {
  readonly #handlers = new Map<string, PluginEventHandler<Context>>()

  constructor(handlers: readonly PluginEventHandler<Context>[]) {
    for (const handler of handlers) {
      const { pluginId } = handler
      if (this.#handlers.has(pluginId)) throw new Error(`Duplicate plugin handler: ${pluginId}`)
      this.#handlers.set(pluginId, handler)
    }
  }

  /** Frames within a page have no say. */
  dispatch(event: UserScriptDiagnosticEvent, context: Context): void {
    if (isObject(event.payload) && event.payload.isTopLevel === false) return
    this.#handlers.get(event.pluginId)?.handle(event, context)
  }
}
