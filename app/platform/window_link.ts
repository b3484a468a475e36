import { bindings } from '../../protocol/transport.ts'
import { ByteReader, encode, type Type } from '../../protocol/wire/wire.ts'

type Sender = 'core' | 'host'
const flushes: (() => void)[] = []
const receivers: Partial<Record<Sender, (message: Uint8Array) => void>> = {}

// The host calls these: for every message, and once when its bindings are there, since the window's program begins
// without waiting for them. Nothing else can reach the window's page.
Object.assign(globalThis, {
  [bindings.receive]: (sender: Sender, base64: string) => receivers[sender]?.(Uint8Array.fromBase64(base64)),
  [bindings.linked]: sendAtOnce,
})

/** What has been said in this turn, before the turn is over: what it leads to goes on meanwhile. */
export function sendAtOnce(): void {
  for (const flush of flushes) flush()
}

/** A listener that throws keeps nobody else from hearing the news. */
export function tell(listener: () => void): void {
  try {
    listener()
  } catch (error) {
    reportError(error)
  }
}

interface Receiver<In> {
  receive(message: Exclude<In, Elsewhere>): void
  /** Messages that could not be fetched: nobody knows for whom they were. */
  lost(reason: string): void
}

interface Elsewhere {
  readonly tag: 'elsewhere'
  readonly path: string
}

/** One side's messages: all that is said in one turn travels together. */
export function openLink<Out, In extends { readonly tag: string }>(
  sender: Sender,
  outgoing: Type<readonly Out[]>,
  incoming: Type<readonly In[]>,
  { receive, lost }: Receiver<In>,
): (message: Out) => void {
  const binding = sender === 'core' ? bindings.toCore : bindings.toHost
  const take = (bytes: Uint8Array) => {
    for (const message of incoming.read(new ByteReader(bytes))) {
      if (isElsewhere(message)) fetchInTurn(message.path)
      else tell(() => receive(message as Exclude<In, Elsewhere>))
    }
  }
  /** What was said after a message that is still being fetched: nothing overtakes it. */
  let waiting: Uint8Array[] | undefined
  const fetchInTurn = async (path: string) => {
    const later: Uint8Array[] = []
    waiting = later
    const fetched = await fetchBytes(path).catch((error: Error) => error)
    waiting = undefined
    tell(() => (fetched instanceof Error ? lost(fetched.message) : take(fetched)))
    for (const bytes of later) tell(() => hear(bytes))
  }
  const hear = (bytes: Uint8Array) => {
    if (waiting) waiting.push(bytes)
    else take(bytes)
  }
  receivers[sender] = hear
  let queue: Out[] = []
  const flush = () => {
    const post = (globalThis as unknown as Record<string, ((base64: string) => void) | undefined>)[binding]
    if (!post || queue.length === 0) return
    const messages = queue
    queue = []
    post(encode(outgoing, messages).toBase64())
  }
  flushes.push(flush)
  return (message) => {
    if (queue.push(message) === 1) queueMicrotask(flush)
  }
}

function isElsewhere(message: { readonly tag: string }): message is Elsewhere {
  return message.tag === 'elsewhere'
}

async function fetchBytes(path: string): Promise<Uint8Array> {
  const answer = await fetch(path)
  if (!answer.ok) throw new Error(`the window's files answered ${answer.status}`)
  // Half as long as the answer's own `bytes()`.
  return (await answer.blob()).bytes()
}

/** Numbers of calls in flight. They start anew with every document, so an old answer never meets a new call. */
let lastPort = Math.floor(performance.timeOrigin) * 1000
export function nextPort(): number {
  return ++lastPort
}
