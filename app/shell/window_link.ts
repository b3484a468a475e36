import { bindings } from '../../protocol/transport.ts'
import { ByteReader, ByteWriter, type Type } from '../../protocol/wire/wire.ts'

type Sender = 'core' | 'host'
const receivers: Partial<Record<Sender, (message: Uint8Array) => void>> = {}

// The host calls this for every message; nothing else can reach the window's page.
Object.assign(globalThis, {
  [bindings.receive]: (sender: Sender, base64: string) => receivers[sender]?.(Uint8Array.fromBase64(base64)),
})

/** One side's messages: all that is said in one turn travels together. */
export function openLink<Out, In>(
  sender: Sender,
  outgoing: Type<readonly Out[]>,
  incoming: Type<readonly In[]>,
  receive: (message: In) => void,
): (message: Out) => void {
  const post = (globalThis as unknown as Record<string, ((base64: string) => void) | undefined>)[
    sender === 'core' ? bindings.toCore : bindings.toHost
  ]
  receivers[sender] = (bytes) => {
    for (const message of incoming.read(new ByteReader(bytes))) receive(message)
  }
  let queue: Out[] = []
  const flush = () => {
    const out = new ByteWriter()
    const messages = queue
    queue = []
    outgoing.write(out, messages)
    post?.(out.finish().toBase64())
  }
  return (message) => {
    if (queue.push(message) === 1) queueMicrotask(flush)
  }
}

/** Numbers of calls in flight. They start anew with every document, so an old answer never meets a new call. */
let lastPort = Math.floor(performance.timeOrigin) * 1000
export function nextPort(): number {
  return ++lastPort
}
