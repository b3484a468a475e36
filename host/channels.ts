import { FromHost, FromHostMessage, ToHostMessage } from '../protocol/transport.ts'
import { ByteReader, ByteWriter, type ChannelMethod, type ValueOf } from '../protocol/wire/wire.ts'

type Message = ValueOf<typeof FromHost>
type Handler = (argument: unknown) => unknown

/** A failure that the window tells apart by its code. */
export class PlatformError extends Error {
  readonly code: string

  constructor(code: string, message: string) {
    super(message)
    this.code = code
  }
}

/** The host's side of the named channels. */
export class Channels {
  readonly #handlers = new Map<string, { method: ChannelMethod; handle: Handler }>()
  readonly #send: (base64: string) => void
  #messages: Message[] = []

  constructor(send: (base64: string) => void) {
    this.#send = send
  }

  /** Answers one method for the window. */
  serve<T, G>(method: ChannelMethod<T, G>, handle: (argument: T) => G | Promise<G>): void {
    this.#handlers.set(keyOf(method), { method: method as ChannelMethod, handle: handle as Handler })
  }

  /** Calls a method that the window serves. Nothing comes back. */
  call<T>(method: ChannelMethod<T, void>, argument: T): void {
    const out = new ByteWriter()
    method.takes.write(out, argument)
    this.#queue(FromHost.of.call({ channel: method.channel, method: method.name, argument: out.finish() }))
  }

  receive(base64: string): void {
    for (const { port, channel, method, argument } of ToHostMessage.read(
      new ByteReader(Uint8Array.fromBase64(base64)),
    )) {
      void this.#answer(port, keyOf({ channel, name: method }), argument)
    }
  }

  async #answer(port: number, key: string, argument: Uint8Array): Promise<void> {
    const known = this.#handlers.get(key)
    if (!known) return this.#queue(FromHost.of.missingHandler({ port }))
    try {
      const value = await known.handle(known.method.takes.read(new ByteReader(argument)))
      const out = new ByteWriter()
      known.method.gives.write(out, value)
      this.#queue(FromHost.of.answer({ port, value: out.finish() }))
    } catch (error) {
      const { code = 'error', message } = error as { code?: unknown; message: string }
      this.#queue(FromHost.of.failure({ port, code: String(code), message: String(message) }))
    }
  }

  #queue(message: Message): void {
    if (this.#messages.push(message) === 1) queueMicrotask(() => this.#flush())
  }

  #flush(): void {
    const out = new ByteWriter()
    FromHostMessage.write(out, this.#messages)
    this.#messages = []
    this.#send(out.finish().toBase64())
  }
}

function keyOf({ channel, name }: { channel: string; name: string }): string {
  return `${channel} ${name}`
}
