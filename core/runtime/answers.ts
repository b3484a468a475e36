import { CoreFault } from '../../protocol/faults.ts'
import type { ToCore } from '../../protocol/transport.ts'
import {
  type AnyOperation,
  type ArgumentsOf,
  ByteReader,
  decodeArguments,
  endOfStreamReply,
  errorReply,
  type Fields,
  type Operation,
  OperationError,
  panicReply,
  type ResultOf,
  type StreamOperation,
  successReply,
  type Type,
  type UnionType,
  type ValueOf,
} from '../../protocol/wire/wire.ts'
import { commonKindOf, type FaultList } from './faults.ts'

export type Reply = { readonly port: number; readonly message: Uint8Array<ArrayBuffer> }
type Call = Extract<ValueOf<typeof ToCore>, { tag: 'call' }>

/** Where a stream's source sends its items. What comes after the end, or after the listener has gone, is dropped. */
export interface StreamSink<I> {
  item(value: I): void
  end(): void
}

type Answerer = (from: ByteReader, port: number) => unknown

/** Every operation that the core answers. A family adds its own with `answer` and `answerStream`. */
export class Answers {
  readonly #answerers = new Map<number, { operation: Operation; answer: Answerer }>()
  readonly #openStreams = new Map<number, () => void>()
  readonly #faults: FaultList
  readonly #send: (reply: Reply) => void
  readonly #onFailed: (error: unknown) => 'ask again' | undefined

  constructor(
    faults: FaultList,
    send: (reply: Reply) => void,
    onFailed: (error: unknown) => 'ask again' | undefined,
  ) {
    this.#faults = faults
    this.#send = send
    this.#onFailed = onFailed
  }

  get openStreamCount(): number {
    return this.#openStreams.size
  }

  readonly answer = <O extends AnyOperation>(
    operation: O,
    handle: (args: ArgumentsOf<O>) => ResultOf<O> | Promise<ResultOf<O>>,
  ): void => {
    this.#add(operation, (from) => handle(decodeArguments(operation, from)))
  }

  /** `start` answers a function that stops the source. */
  readonly answerStream = <I, F extends Fields>(
    operation: StreamOperation<F, I, any>,
    start: (args: ArgumentsOf<Operation<F>>, sink: StreamSink<I>) => (() => void) | Promise<() => void>,
  ): void => {
    this.#add(operation, async (from) => {
      const args = decodeArguments(operation as Operation<F>, from)
      const port = Number(from.text())
      let isOpen = true
      let stop: (() => void) | undefined
      const close = () => {
        isOpen = false
        this.#openStreams.delete(port)
        stop?.()
      }
      this.#openStreams.set(port, close)
      try {
        stop = await start(args, {
          item: (value) => isOpen && this.#send({ port, message: successReply(operation.item, value) }),
          end: () => {
            if (!isOpen) return
            this.#send({ port, message: endOfStreamReply() })
            close()
          },
        })
      } catch (error) {
        this.#openStreams.delete(port)
        throw error
      }
      if (!isOpen) stop()
    })
  }

  /** Each of these operations fails when `work` does. */
  before(operations: readonly AnyOperation[], work: () => Promise<void> | void): void {
    for (const { id, name } of operations) {
      const known = this.#answerers.get(id)
      if (!known) throw new Error(`nobody answers ${name}`)
      const answer: Answerer = (from, port) => {
        const pending = work()
        return pending ? pending.then(() => known.answer(from, port)) : known.answer(from, port)
      }
      this.#answerers.set(id, { ...known, answer })
    }
  }

  async call(call: Omit<Call, 'union' | 'tag'>, isRepeated = false): Promise<void> {
    const { port, operationId, arguments: args } = call
    const known = this.#answerers.get(operationId)
    if (!known) {
      this.#send({ port, message: panicReply(`the core has no operation ${operationId}`) })
      return
    }
    const { operation, answer } = known
    try {
      const pending = answer(new ByteReader(args), port)
      // Most answers are ready at once; waiting for them would cost each a turn of the loop.
      const value = pending instanceof Promise ? await pending : pending
      this.#send({ port, message: successReply(operation.gives, value) })
    } catch (error) {
      if (this.#onFailed(error) && !isRepeated) await this.call(call, true)
      else this.#send({ port, message: this.#failure(operation, error) })
    }
  }

  closePort(port: number): void {
    this.#openStreams.get(port)?.()
  }

  closeAllPorts(): void {
    for (const [port, close] of [...this.#openStreams]) {
      this.#send({ port, message: endOfStreamReply() })
      close()
    }
  }

  #add(operation: AnyOperation, answer: Answerer): void {
    if (this.#answerers.has(operation.id)) throw new Error(`${operation.name} is answered twice`)
    this.#answerers.set(operation.id, { operation, answer })
  }

  #failure({ name, fails }: Operation, error: unknown): Uint8Array<ArrayBuffer> {
    if (error instanceof OperationError && error.type === fails) return errorReply(error.type, error.value)
    const kind = commonKindOf(error)
    if (kind && fails) {
      const fault: CoreFault = { kind, fault: this.#faults.record(error, { kind: 'error', operation: name }) }
      if (fails === (CoreFault as Type<unknown>)) return errorReply(CoreFault, fault)
      const { variants, of } = fails as unknown as UnionType<string, { common: { field0: typeof CoreFault } }>
      if (variants && 'common' in variants) return errorReply(fails, of.common({ field0: fault }))
    }
    const { faultId } = this.#faults.record(error, { kind: 'panic', operation: name })
    return panicReply(`${error instanceof Error ? error.message : error}\nvexlan_fault_id:${faultId}`)
  }
}

/** Ends the operation with a failure that it declares. */
export function fail<T>(type: Type<T>, value: T): never {
  throw new OperationError(type, value)
}
