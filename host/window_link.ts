import { setTimeout } from 'node:timers/promises'
import type { CDPSession, Page, Protocol } from 'puppeteer-core'
import { bindings } from '../protocol/transport.ts'
import { windowOrigin } from './chromium.ts'

/** Storing takes some milliseconds. */
const storingMs = 2000

type Sender = 'core' | 'host'

/**
 * The way in and out of the window. Only a document of ours gets the bindings, and only where its own program runs:
 * no frame in it, and nothing else that the window might ever show. A message never says who sent it, the binding does.
 */
export class WindowLink {
  readonly #session: CDPSession
  readonly #onStrayed: () => void
  /** Where the window's program runs; nowhere while the window is between two documents. */
  #contextId: number | undefined
  #hasSpoken = false
  #adopted = Promise.withResolvers<void>()

  private constructor(session: CDPSession, onStrayed: () => void) {
    this.#session = session
    this.#onStrayed = onStrayed
  }

  static async open(
    window: Page,
    receive: Record<Sender, (base64: string) => void>,
    onStrayed: () => void,
  ): Promise<WindowLink> {
    const session = await window.createCDPSession()
    const link = new WindowLink(session, onStrayed)
    const mainFrame = session.send('Page.getFrameTree').then(({ frameTree }) => frameTree.frame.id)
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (executionContextId !== link.#contextId) return
      link.#hasSpoken = true
      if (name === bindings.toCore) receive.core(payload)
      else if (name === bindings.toHost) receive.host(payload)
    })
    session.on('Runtime.executionContextCreated', async ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean }
      if (isDefault && frameId === (await mainFrame)) link.#adopt(context).catch(() => {})
    })
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (executionContextId === link.#contextId) link.letGo()
    })
    session.on('Runtime.executionContextsCleared', () => link.letGo())
    await session.send('Runtime.enable')
    await link.#adopted.promise
    return link
  }

  /** Whether the window's program runs and has said something. */
  get isAlive(): boolean {
    return this.#hasSpoken
  }

  /** The document is about to go, or has gone with its process. */
  letGo(): void {
    this.#contextId = undefined
    this.#hasSpoken = false
  }

  /** The window stores what it was about to. One that is lost or does not respond holds nobody up. */
  async storeAll(): Promise<void> {
    const contextId = this.#contextId
    if (contextId === undefined) return
    const expression = `globalThis.${bindings.storeAll}?.()`
    const storing = this.#session.send('Runtime.evaluate', { expression, contextId, awaitPromise: true })
    await Promise.race([storing.catch(() => {}), setTimeout(storingMs, undefined, { ref: false })])
  }

  /** The text is base64, so it needs no quoting. */
  send(from: Sender, base64: string): void {
    const contextId = this.#contextId
    // A window that is just closing or loading again misses it.
    if (contextId !== undefined) this.#call(contextId, bindings.receive, `'${from}', '${base64}'`)
  }

  async #adopt({ id: contextId }: Protocol.Runtime.ExecutionContextDescription): Promise<void> {
    const { result } = await this.#session.send('Runtime.evaluate', {
      expression: 'location.href',
      contextId,
      // The engine lets no window ask to stay open that nobody has touched, and a click into a page touches only that.
      userGesture: true,
    })
    if (!String(result.value).startsWith(windowOrigin)) return this.#onStrayed()
    this.#contextId = contextId
    const bind = (name: string) =>
      this.#session.send('Runtime.addBinding', { name, executionContextId: contextId })
    await Promise.all([bind(bindings.toCore), bind(bindings.toHost)])
    this.#call(contextId, bindings.linked, '')
    this.#adopted.resolve()
  }

  #call(contextId: number, name: string, values: string): void {
    const expression = `globalThis.${name}?.(${values})`
    this.#session.send('Runtime.evaluate', { expression, contextId, silent: true }).catch(() => {})
  }
}
