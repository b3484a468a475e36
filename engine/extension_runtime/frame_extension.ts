import type { CDPSession } from 'puppeteer-core'
import type { MessageSender } from '../../protocol/extension_link.ts'
import type { RunningExtension } from '../../protocol/extension_runs.ts'
import { ignoreIfGone } from '../views/ignore_if_gone.ts'
import { linkName } from '../views/page_world.ts'
import type { LinkPort } from './extension_link.ts'
import type { ExtensionRuntime } from './extension_runtime.ts'
import { postNameOf } from './page_script_text.ts'

interface Message {
  readonly name: string
  readonly value?: unknown
  readonly question?: number
}

interface FrameExtensionOptions {
  readonly runtime: ExtensionRuntime
  readonly extension: RunningExtension
  readonly session: CDPSession
  readonly frameId: string
  /** The engine's number of the world. */
  readonly contextId: Promise<number>
  /** Who speaks there, for the extension. */
  readonly describe: () => Promise<MessageSender>
}

const longestError = 1000

/** Of Chromium's own `chrome`, what scripts in pages may use. */
const callable = /^storage\.(local|sync|session|managed)\.(get|set|remove|clear|getKeys|getBytesInUse)$/

/** An extension in one document of a page: the world that its scripts share there, and their way to its worker. */
export class FrameExtension {
  readonly extension: RunningExtension
  readonly frameId: string
  readonly session: CDPSession
  readonly contextId: Promise<number>
  hasEnded = false
  /** Resolves when `chrome` is there. */
  ready: Promise<void> = Promise.resolve()
  readonly #options: FrameExtensionOptions
  /** By the page's own numbers. What is said at once must wait for the port. */
  readonly #ports = new Map<number, Promise<LinkPort>>()
  /** Those that came from the extension have even numbers. */
  #lastPort = 0

  constructor(options: FrameExtensionOptions) {
    this.#options = options
    this.extension = options.extension
    this.frameId = options.frameId
    this.session = options.session
    this.contextId = options.contextId
    this.contextId.catch(() => {})
  }

  /** The document has gone. */
  end(): void {
    this.hasEnded = true
    for (const port of this.#ports.values()) port.then((open) => open.close()).catch(ignoreIfGone)
    this.#ports.clear()
  }

  /** Runs a script there, as one of the extension's. */
  async evaluate(expression: string): Promise<unknown> {
    const contextId = await this.contextId
    const { result, exceptionDetails } = await this.session.send('Runtime.evaluate', {
      expression,
      contextId,
    })
    if (exceptionDetails) {
      const { exception, text } = exceptionDetails
      this.#options.runtime.note(this.extension.id, {
        stage: 'scripting',
        severity: 'failure',
        code: 'script_failed',
        message: (exception?.description ?? String(exception?.value ?? text)).slice(0, longestError),
        relatedApi: undefined,
        impact: undefined,
        count: undefined,
      })
    }
    return result.value
  }

  /** Asks our own script there. */
  async ask(name: string, value: unknown): Promise<unknown> {
    const { result } = await this.session.send('Runtime.evaluate', {
      expression: `${linkName}.answer(${JSON.stringify(name)}, ${JSON.stringify(value ?? null)})`,
      contextId: await this.contextId,
      awaitPromise: true,
      returnByValue: true,
    })
    return result.value
  }

  /** False when nobody there waits for ports. */
  async openPort(name: string, sender: MessageSender, carrier: LinkPort): Promise<boolean> {
    this.#lastPort += 2
    const key = this.#lastPort
    this.#follow(key, carrier)
    this.#ports.set(key, Promise.resolve(carrier))
    const isTaken = (await this.ask('openPort', { key, name, sender })) === true
    if (!isTaken) this.#ports.delete(key)
    return isTaken
  }

  async receive(session: CDPSession, postName: string, contextId: number, payload: string): Promise<void> {
    if (session !== this.session || postName !== postNameOf(this.extension)) return
    if ((await this.contextId) !== contextId) return
    const { name, value, question } = JSON.parse(payload) as Message
    const reply = (...answer: readonly unknown[]) => {
      if (question === undefined) return
      const expression = `${linkName}.reply(${JSON.stringify([question, ...answer]).slice(1, -1)})`
      this.evaluate(expression).catch(ignoreIfGone)
    }
    try {
      reply((await this.#run(name, value as never)) ?? null)
    } catch (error) {
      reply(null, (error as Error).message)
    }
  }

  async #run(
    name: string,
    value: { message: unknown; call: string; values: unknown[]; key: number; name: string },
  ): Promise<unknown> {
    const { runtime, extension, describe } = this.#options
    const { id } = extension
    const { key } = value
    if (name === 'message') {
      const [link, sender] = await Promise.all([runtime.link(), describe()])
      return link.tell(id, { message: value.message, sender })
    }
    if (name === 'call') {
      const { call, values } = value
      if (!callable.test(call)) throw new Error(`chrome.${call} is not there for scripts in pages`)
      return (await runtime.link()).tell(id, { call, values })
    }
    if (name === 'openPort') {
      const opening = Promise.all([runtime.link(), describe()]).then(([link, sender]) => {
        const port = link.openPort(id, { name: value.name, sender })
        this.#follow(key, port)
        return port
      })
      this.#ports.set(key, opening)
      return undefined
    }
    const port = await this.#ports.get(key)
    if (name === 'postToPort') port?.post(value.message)
    else if (name === 'closePort') {
      this.#ports.delete(key)
      port?.close()
    }
    return undefined
  }

  #follow(key: number, port: LinkPort): void {
    port.onMessage = (message) => void this.ask('portMessage', { key, message }).catch(ignoreIfGone)
    port.onClosed = () => {
      this.#ports.delete(key)
      this.ask('portClosed', { key }).catch(ignoreIfGone)
    }
  }
}
