import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http'
import { accountMediaType } from '../../protocol/account_service.ts'
import { AuthError } from '../../protocol/errors.ts'
import {
  type AnyOperation,
  type ArgumentsOf,
  ByteReader,
  decodeArguments,
  errorReply,
  OperationError,
  type ResultOf,
  successReply,
} from '../../protocol/wire/wire.ts'
import { errorOf, refuse } from '../account/refusals.ts'
import { type Caller, callerOf } from './callers.ts'

const longestRequest = 64 * 1024

type Answerer = (body: Uint8Array, caller: Caller) => Promise<Uint8Array>

/** The operations that browsers may call, over HTTP. */
export class ServiceAnswers {
  readonly #answerers = new Map<string, Answerer>()

  readonly answer = <O extends AnyOperation>(
    operation: O,
    handle: (args: ArgumentsOf<O>, caller: Caller) => ResultOf<O> | Promise<ResultOf<O>>,
  ): void => {
    this.#answerers.set(`/account/${operation.name}`, async (body, caller) =>
      successReply(operation.gives, await handle(readArguments(operation, body), caller)),
    )
  }

  listener(proxy: string): RequestListener {
    return async (request, response) => {
      try {
        send(response, 200, await this.#answerOne(request, proxy))
      } catch (error) {
        if (request.errored) return
        const failure = failureOf(error)
        const status = failure.tag === 'server' ? failure.status : 401
        send(response, status, errorReply(AuthError, failure))
      }
    }
  }

  #answerOne = async (request: IncomingMessage, proxy: string): Promise<Uint8Array> => {
    const caller = callerOf(request, proxy)
    if (!caller) refuse('notForPages')
    const answerer = this.#answerers.get(request.url ?? '')
    if (!answerer) refuse('noSuchPlace')
    if (request.method !== 'POST') refuse('notAsked')
    return answerer(await readBody(request), caller)
  }
}

function readArguments<O extends AnyOperation>(operation: O, body: Uint8Array): ArgumentsOf<O> {
  try {
    return decodeArguments(operation, new ByteReader(body))
  } catch {
    return refuse('notUnderstood')
  }
}

function failureOf(error: unknown) {
  if (error instanceof OperationError && AuthError.is(error.value)) return error.value
  console.error(error)
  return errorOf('internal')
}

async function readBody(request: IncomingMessage): Promise<Uint8Array> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    length += chunk.length
    if (length > longestRequest) refuse('tooLong')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

function send(response: ServerResponse, status: number, body: Uint8Array): void {
  response.writeHead(status, { 'content-type': accountMediaType, 'cache-control': 'no-store' }).end(body)
}
