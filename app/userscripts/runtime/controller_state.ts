import { atom } from 'jotai'
import { SerialTaskChain } from '../../core_bridge/runtime/serial_task_chain.ts'
import { store } from '../../platform/store.ts'
import { JsonFields } from './json_fields.ts'
import type { ScriptedPage } from './scripted_page.ts'
import { type BrowserUserScriptRunAt, parseRunAt } from './user_script_records.ts'

/** One run of a script, as the page reported it. */
export interface UserScriptExecutionRecord {
  readonly executionKey: string
  readonly pluginId: string
  readonly scriptKey: string
  readonly runAt: BrowserUserScriptRunAt
  readonly ok: boolean
  /** 0 when the page gave no time. */
  readonly completedAtMs: number
  readonly error: string | undefined
}

export interface UserScriptDiagnosticEvent {
  readonly pluginId: string
  readonly name: string
  readonly payload: unknown
}

export interface UserScriptRuntimeIssue {
  readonly code: 'injectScriptFailed' | 'injectProbeFailed' | 'injectNotConfirmed'
  /** Shown to the person. */
  readonly message: string
  readonly cause?: unknown
}

const keptEvents = 50

/** Raised whenever the scripts of some page have run differently from before. */
const userScriptExecutionsChangedProvider = atom(0)

/** What the window knows of our scripts in the document that a page shows now. */
export class UserScriptControllerState {
  configured = false
  injectionConfirmed = false
  detached = false
  registeredPlugins: ReadonlySet<string> = new Set()
  scriptExecutions: ReadonlyMap<string, UserScriptExecutionRecord> = new Map()
  diagnosticEvents: readonly UserScriptDiagnosticEvent[] = []
  /** The fingerprint of the scripts that the page view has. */
  registeredFingerprint: string | undefined
  updatedAt = new Date()
  lastIssue: UserScriptRuntimeIssue | undefined
  /** Counts the documents: whatever began in an earlier one has no say any more. */
  documentCount = 0
  /** Registrations follow each other. */
  readonly registrations = new SerialTaskChain()
  #change = Promise.withResolvers<void>()

  /** Resolves with the next change of any kind. Look again after it: a page that closes is a change too. */
  get changed(): Promise<void> {
    return this.#change.promise
  }

  markConfigured(): void {
    this.configured = true
    this.detached = false
    this.#publish({ clearIssue: true })
  }

  markInjectionConfirmed(): void {
    this.injectionConfirmed = true
    this.detached = false
    this.#publish({ clearIssue: true })
  }

  markDetached(): void {
    this.configured = false
    this.injectionConfirmed = false
    this.detached = true
    this.#publish({ clearIssue: true })
    if (this.scriptExecutions.size > 0) announceExecutions()
  }

  recordIssue(issue: UserScriptRuntimeIssue): void {
    this.injectionConfirmed = false
    this.lastIssue = issue
    this.#publish()
  }

  recordProbe(
    plugins: Iterable<string>,
    executions: readonly UserScriptExecutionRecord[],
    events: readonly UserScriptDiagnosticEvent[],
  ): void {
    this.registeredPlugins = new Set([...this.registeredPlugins, ...plugins])
    const previous = this.scriptExecutions
    this.scriptExecutions = new Map(executions.map((execution) => [execution.executionKey, execution]))
    this.diagnosticEvents = events.slice(-keptEvents)
    this.#publish()
    if (!executionsEqual(previous, this.scriptExecutions)) announceExecutions()
  }

  recordEvent(event: UserScriptDiagnosticEvent): void {
    if (!this.detached) this.registeredPlugins = new Set(this.registeredPlugins).add(event.pluginId)
    this.diagnosticEvents = [...this.diagnosticEvents, event].slice(-keptEvents)
    this.#publish()
  }

  /** The scripts stay registered with the page view; what they did is the old document's. */
  resetForNewDocument(): void {
    const hadExecutions = this.scriptExecutions.size > 0
    this.documentCount++
    this.injectionConfirmed = false
    this.registeredPlugins = new Set()
    this.scriptExecutions = new Map()
    this.diagnosticEvents = []
    this.#publish()
    if (hadExecutions) announceExecutions()
  }

  isPluginReady(pluginId: string): boolean {
    return this.injectionConfirmed || this.registeredPlugins.has(pluginId)
  }

  /** For log lines and for the messages of what did not work. */
  describe(): string {
    const list = (items: Iterable<string>) => [...items].join(',') || 'none'
    const isReady = this.configured && this.injectionConfirmed && !this.detached
    const { lastIssue } = this
    const cause = lastIssue?.cause === undefined ? '' : ` cause=${lastIssue.cause}`
    return (
      `ready=${isReady} configured=${this.configured} injectionConfirmed=${this.injectionConfirmed} ` +
      `detached=${this.detached} registeredPlugins=${list(this.registeredPlugins)} ` +
      `scriptExecutions=${list(this.scriptExecutions.keys())} ` +
      `diagnosticEvents=${list(this.diagnosticEvents.map(({ pluginId, name }) => `${pluginId}/${name}`))} ` +
      `lastIssue=${lastIssue ? `code=${lastIssue.code} message=${lastIssue.message}${cause}` : 'none'}`
    )
  }

  #publish({ clearIssue = false } = {}): void {
    const { resolve } = this.#change
    this.#change = Promise.withResolvers()
    this.updatedAt = new Date()
    if (clearIssue) this.lastIssue = undefined
    resolve()
  }
}

function announceExecutions(): void {
  store.set(userScriptExecutionsChangedProvider, (count) => count + 1)
}

const states = new WeakMap<ScriptedPage, UserScriptControllerState>()

export function userScriptControllerState(page: ScriptedPage): UserScriptControllerState {
  const state = states.get(page) ?? new UserScriptControllerState()
  states.set(page, state)
  return state
}

function executionsEqual(
  old: ReadonlyMap<string, UserScriptExecutionRecord>,
  next: ReadonlyMap<string, UserScriptExecutionRecord>,
): boolean {
  const differs = ([key, run]: [string, UserScriptExecutionRecord]) =>
    Object.entries(run).some(([field, value]) => old.get(key)?.[field as keyof typeof run] !== value)
  return old.size === next.size && ![...next].some(differs)
}

export function parseScriptExecution(value: unknown): UserScriptExecutionRecord {
  const fields = new JsonFields(value)
  const text = (key: string) => fields.optionalText(key)?.trim() ?? ''
  return {
    executionKey: text('executionKey'),
    pluginId: text('pluginId'),
    scriptKey: text('scriptKey'),
    runAt: parseRunAt(text('runAt')),
    ok: fields.flag('ok'),
    completedAtMs: Math.trunc(fields.optionalNumber('completedAt') ?? 0),
    error: fields.optionalText('error'),
  }
}

/** None for a message that is no event of a plugin. */
export function parseDiagnosticEvent(value: unknown): UserScriptDiagnosticEvent | undefined {
  const { version, kind, pluginId, name, payload, timestamp } = (value ?? {}) as Record<string, unknown>
  const isEvent =
    version === 2 && kind === 'event' && typeof pluginId === 'string' && typeof name === 'string'
  if (!isEvent || !['undefined', 'number'].includes(typeof timestamp)) return undefined
  return { pluginId, name, payload }
}
