import tls from 'node:tls'
import { accountMediaType } from '../../protocol/account_service.ts'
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

const patienceMs = 20_000
const longestAnswer = 1024 * 1024

let trustsSystem = false

/**
 * Home servers often have certificates of an authority that only their owner's machines know. To read those holds the
 * core up for a tenth of a second, so it waits for the first certificate that needs it.
 */
async function fetchTrusted(address: string, request: RequestInit): Promise<Response> {
  try {
    return await fetch(address, request)
  } catch (error) {
    const { cause } = error as { cause?: { code?: string } }
    if (trustsSystem || !/CERT|SIGNATURE/.test(cause?.code ?? '')) throw error
    trustsSystem = true
    const known = [...tls.getCACertificates('default'), ...tls.getCACertificates('system')]
    tls.setDefaultCACertificates([...new Set(known)])
    return fetch(address, request)
  }
}

/** One question to the account's service. Only an answer that it has given itself counts. */
export async function askAccountService<O extends AnyOperation>(
  service: string,
  operation: O,
  args: ArgumentsOf<O>,
  givenUp?: AbortSignal,
): Promise<ResultOf<O>> {
  const patience = AbortSignal.timeout(patienceMs)
  const response = await fetchTrusted(`${service}/account/${operation.name}`, {
    method: 'POST',
    headers: { 'content-type': accountMediaType },
    body: encodeArguments(operation, args),
    // Passwords and keys go nowhere else.
    redirect: 'error',
    signal: givenUp ? AbortSignal.any([patience, givenUp]) : patience,
  }).catch(failAsNetwork)
  if (response.headers.get('content-type') !== accountMediaType) {
    void response.body?.cancel()
    throw new StrangeAnswerError(`something else answers at ${service}`)
  }
  const reply = await readAnswer(response, longestAnswer).catch(failAsNetwork)
  try {
    return decodeReply<ResultOf<O>>(reply, operation)
  } catch (error) {
    if (error instanceof OperationError) throw error
    throw new StrangeAnswerError(`${service} speaks differently`)
  }
}

/** A hotel's sign-in page, a proxy without its server, or no account service at all. */
export class StrangeAnswerError extends NetworkError {}
