import { bindings } from '../../protocol/transport.ts'
import { ByteReader, ByteWriter, type Type } from '../../protocol/wire/wire.ts'

type Sender = 'core' | 'host'
const flushes: (() => void)[] = []
const receivers: Partial<Record<Sender, (message: Uint8Array) => void>> = {}

// The host calls these: for every message, and once when its bindings are there, since the window's program begins
// without waiting for them. Nothing else can reach the window's page.
Object.assign(globalThis, {
  [bindings.receive]: (sender: Sender, base64: string) => receivers[sender]?.(Uint8Array.fromBase64(base64)),
  [bindings.linked]: () => {
    for (const flush of flushes) flush()
  },
})

/** A listener that throws keeps nobody else from hearing the news. */
export function tell(listener: () => void): void {
  try {
    listener()
  } catch (error) {
    reportError(error)
  }
}

/** One side's messages: all that is said in one turn travels together. */
export function openLink<Out, In>(
  sender: Sender,
  outgoing: Type<readonly Out[]>,
  incoming: Type<readonly In[]>,
  receive: (message: In) => void,
): (message: Out) => void {
  const binding = sender === 'core' ? bindings.toCore : bindings.toHost
  receivers[sender] = (bytes) => {
    for (const message of incoming.read(new ByteReader(bytes))) tell(() => receive(message))
  }
  let queue: Out[] = []
  const flush = () => {
    const post = (globalThis as unknown as Record<string, ((base64: string) => void) | undefined>)[binding]
    if (!post || queue.length === 0) return
    const out = new ByteWriter()
    const messages = queue
    queue = []
    outgoing.write(out, messages)
    post(out.finish().toBase64())
  }
  flushes.push(flush)
  return (message) => {
    if (queue.push(message) === 1) queueMicrotask(flush)
  }
}

/** Numbers of calls in flight. They start anew with every document, so an old answer never meets a new call. */
let lastPort = Math.floor(performance.timeOrigin) * 1000
export function nextPort(): number {
  return ++lastPort
}
