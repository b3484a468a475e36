import { send } from '../../network/send.ts'
import { strangeAnswerCode } from '../../protocol/errors.ts'
import {
  type AnyOperation,
  type ArgumentsOf,
  decodeReply,
  encodeArguments,
  OperationError,
  type ResultOf,
} from '../../protocol/wire/wire.ts'
import { NetworkError } from '../runtime/faults.ts'
import { failAsNetwork, readAnswer } from '../runtime/read_answer.ts'
import { patienceMs as repeatWithinMs } from './soon.ts'

interface ServiceWay {
  /** Before the operation's name, as in `/account/`. */
  readonly path: string
  /** Whatever answers otherwise is somebody else. */
  readonly mediaType: string
  /** How long the server may say nothing. */
  readonly patienceMs: number
  readonly longestAnswer: number
  readonly headers?: Readonly<Record<string, string>>
}

/** Whoever says less before the patience ends says nothing: a byte now and then would hold the caller for ever. */
const leastBytes = 16 * 1024

/** One question to the person's server. Only an answer that it has given itself counts. */
export async function askService<O extends AnyOperation>(
  service: string,
  operation: O,
  args: ArgumentsOf<O>,
  { path, mediaType, patienceMs, longestAnswer, headers }: ServiceWay,
  givenUp?: AbortSignal,
): Promise<ResultOf<O>> {
  const body = encodeArguments(operation, args)
  const silence = new AbortController()
  let patience: NodeJS.Timeout | undefined
  let heardBytes = 0
  const hear = (bytes: number) => {
    heardBytes += bytes
    if (heardBytes < leastBytes) return
    heardBytes = 0
    patience?.refresh()
  }
  let reply: Buffer
  try {
    const response = await send(`${service}${path}${operation.name}`, {
      method: 'POST',
      headers: { ...headers, 'content-type': mediaType },
      body,
      // Passwords and keys go nowhere else.
      redirect: 'error',
      // At each step of the way there. They are many on a slow line, and a proxy may ask the person for a password.
      silenceMs: patienceMs,
      signal: givenUp ? AbortSignal.any([silence.signal, givenUp]) : silence.signal,
    }).catch(failAsNetwork)
    patience = setTimeout(() => silence.abort(new Error('no answer in time')), patienceMs)
    if (response.headers.get('content-type') !== mediaType) {
      void response.body?.cancel()
      throw new StrangeAnswerError(`something else answers at ${service}`)
    }
    reply = await readAnswer(response, longestAnswer, hear).catch(failAsNetwork)
  } finally {
    clearTimeout(patience)
  }
  try {
    return decodeReply<ResultOf<O>>(reply, operation)
  } catch (error) {
    if (error instanceof OperationError) throw error
    throw new StrangeAnswerError(`${service} speaks differently`)
  }
}

/** Every question may be asked twice: a lost answer is no reason to bother the person. */
export async function askTwice<T>(question: () => Promise<T>, givenUp?: AbortSignal): Promise<T> {
  const begunAt = Date.now()
  try {
    return await question()
  } catch (error) {
    const isLost = error instanceof NetworkError && !(error instanceof StrangeAnswerError)
    if (!isLost || givenUp?.aborted || Date.now() - begunAt > repeatWithinMs) throw error
    return question()
  }
}

/** A hotel's sign-in page, a proxy without its server, or no such service at all. */
export class StrangeAnswerError extends NetworkError {
  override readonly errcode = strangeAnswerCode
}
