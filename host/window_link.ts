import type { CDPSession, Page } from 'puppeteer-core'
import { bindings } from '../protocol/transport.ts'

type Sender = 'core' | 'host'

/**
 * The way in and out of the window. The bindings exist in its own page only: no page of a tab runs in that process,
 * and a message never says who sent it, the binding does.
 */
export class WindowLink {
  readonly #session: CDPSession

  private constructor(session: CDPSession) {
    this.#session = session
  }

  static async open(window: Page, receive: Record<Sender, (base64: string) => void>): Promise<WindowLink> {
    const session = await window.createCDPSession()
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === bindings.toCore) receive.core(payload)
      else if (name === bindings.toHost) receive.host(payload)
    })
    // Without this, a window that loads again has no bindings.
    await session.send('Runtime.enable')
    await session.send('Runtime.addBinding', { name: bindings.toCore })
    await session.send('Runtime.addBinding', { name: bindings.toHost })
    const link = new WindowLink(session)
    link.#evaluate(`globalThis.${bindings.linked}?.()`)
    return link
  }

  /** The text is base64, so it needs no quoting. */
  send(from: Sender, base64: string): void {
    this.#evaluate(`globalThis.${bindings.receive}?.('${from}', '${base64}')`)
  }

  /** A window that is just closing or loading again misses it. */
  #evaluate(expression: string): void {
    this.#session.send('Runtime.evaluate', { expression, silent: true }).catch(() => {})
  }
}
