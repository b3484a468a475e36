import { ByteReader, ByteWriter } from './bytes.ts'
import { type Handle, watchNewHandles } from './handles.ts'
import type { Type } from './types.ts'

const action = { success: 0, error: 1, endOfStream: 2, panic: 3 } as const

export function successReply<T>(type: Type<T>, value: T): Uint8Array<ArrayBuffer> {
  const out = new ByteWriter()
  out.uint8(action.success)
  type.write(out, value)
  return out.finish()
}

export function errorReply<T>(type: Type<T>, value: T): Uint8Array<ArrayBuffer> {
  const out = new ByteWriter()
  out.uint8(action.error)
  type.write(out, value)
  return out.finish()
}

export function endOfStreamReply(): Uint8Array<ArrayBuffer> {
  return Uint8Array.of(action.endOfStream)
}

export function panicReply(message: string): Uint8Array<ArrayBuffer> {
  const out = new ByteWriter()
  out.uint8(action.panic)
  out.text(message)
  return out.finish()
}

/** A failure that the operation declares: `value` is of the type named in its `fails`. */
export class OperationError<E = unknown> extends Error {
  readonly type: Type<E>
  readonly value: E

  constructor(type: Type<E>, value: E) {
    super(type.print(value))
    this.name = 'OperationError'
    this.type = type
    this.value = value
  }
}

/** The core broke off in the middle of a call. */
export class PanicError extends Error {
  constructor(message: string) {
    super(message)
    this.name = 'PanicError'
  }
}

/** Thrown by `decodeReply` when a stream's last message has come. */
export class EndOfStream extends Error {}

interface ReplyTypes<G> {
  gives: Type<G>
  fails?: Type<unknown>
  opened?: (handle: Handle) => void
}

/** The value of a reply, or its error thrown. */
export function decodeReply<G>(message: Uint8Array, { gives, fails, opened }: ReplyTypes<G>): G {
  const from = new ByteReader(message)
  if (opened) watchNewHandles(from, opened)
  const kind = from.uint8()
  switch (kind) {
    case action.success:
      return gives.read(from)
    case action.error:
      if (!fails) throw new Error(`an error reply came for a call without an error type: ${message.toHex()}`)
      throw new OperationError(fails, fails.read(from))
    case action.endOfStream:
      throw new EndOfStream()
    case action.panic:
      throw new PanicError(from.text())
    default:
      throw new Error(`Unsupported message (action=${kind})`)
  }
}
