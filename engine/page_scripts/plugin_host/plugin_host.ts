import { world } from '../world.ts'

type Command = (argument: never) => unknown

/** What one plugin can do in a page. */
export interface PagePlugin {
  readonly id: string
  readonly commands?: Readonly<Record<string, Command>>
  /** The commands are large, so a page gets them with the first one that it runs. */
  readonly commandsComeLater?: boolean
}

type CommandResult =
  | { readonly ok: true; readonly value: unknown }
  | { readonly ok: false; readonly code: string; readonly message: string }

interface ScriptRun {
  readonly executionKey: string
  readonly pluginId: string
  readonly scriptKey: string
  readonly runAt: 'document_start' | 'document_end'
}

interface ScriptExecution extends ScriptRun {
  readonly ok: boolean
  readonly completedAt: number
  readonly error: string | null
}

interface PluginEvent {
  readonly version: 2
  readonly kind: 'event'
  readonly pluginId: string
  readonly name: string
  readonly payload?: unknown
  readonly timestamp: number
}

const keptEvents = 50

/** Runs the plugins of one document, says how their scripts went and carries what they and the browser tell each other. */
export class PluginHost {
  pluginConfigs: Readonly<Record<string, unknown>> = {}
  readonly #plugins = new Map<string, PagePlugin>()
  readonly #executions = new Map<string, ScriptExecution>()
  readonly #events: PluginEvent[] = []

  /** A plugin whose commands come later registers again with them. */
  register(plugin: PagePlugin): void {
    const isNew = !this.#plugins.has(plugin.id)
    if (isNew || !plugin.commandsComeLater) this.#plugins.set(plugin.id, plugin)
    if (isNew) this.emit(plugin.id, 'registered')
  }

  getPlugin(id: string): PagePlugin | undefined {
    return this.#plugins.get(id)
  }

  emit(pluginId: string, name: string, payload?: unknown): void {
    const event: PluginEvent = { version: 2, kind: 'event', pluginId, name, payload, timestamp: Date.now() }
    this.#events.push(event)
    if (this.#events.length > keptEvents) this.#events.shift()
    world.send('vexlan_webview_plugin_bridge', event)
  }

  /** All scripts arrive before the document does; some wait for its end. */
  runScript(run: ScriptRun, script: () => unknown): void {
    if (run.runAt === 'document_end' && document.readyState === 'loading') {
      addEventListener('DOMContentLoaded', () => void this.#execute(run, script), { once: true })
    } else void this.#execute(run, script)
  }

  async #execute(run: ScriptRun, script: () => unknown): Promise<void> {
    let error: string | null = null
    try {
      await script()
    } catch (thrown) {
      error = thrown instanceof Error ? thrown.stack || thrown.message || String(thrown) : String(thrown)
    }
    this.#executions.set(run.executionKey, { ...run, ok: error === null, completedAt: Date.now(), error })
  }

  async invokePluginCommand(pluginId: string, name: string, argument: unknown): Promise<CommandResult> {
    try {
      if (this.#plugins.get(pluginId)?.commandsComeLater) await world.ask('pagePluginCommands', pluginId)
      const plugin = this.#plugins.get(pluginId)
      if (!plugin) return failure('plugin_not_registered', `No page plugin ${pluginId}`)
      const command = plugin.commands?.[name]
      if (!command) return failure('unknown_command', `${pluginId} has no command ${name}`)
      return { ok: true, value: await command(argument as never) }
    } catch (error) {
      return failure('command_failed', error instanceof Error ? error.message : String(error))
    }
  }

  probe() {
    return {
      installed: true,
      documentTitle: document.title,
      registeredPlugins: [...this.#plugins.keys()],
      scriptExecutions: [...this.#executions.values()],
      diagnosticEventLog: this.#events,
    }
  }
}

function failure(code: string, message: string): CommandResult {
  return { ok: false, code, message }
}
