import { createHash } from 'node:crypto'
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http'
import { FeedbackStore, readNewFeedback } from './feedback_store.ts'

const longestRequest = 256 * 1024

class Refusal extends Error {
  readonly status: number

  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }
}

/** Takes feedback and keeps it in a file on this computer. Each caller sees only what was sent with its own key. */
export function feedbackService(file: string): RequestListener {
  const store = new FeedbackStore(file)
  return async (request, response) => {
    try {
      const owner = identify(request)
      const sent = request.method === 'POST' ? await readJson(request) : undefined
      send(response, 200, answer(store, owner, new URL(request.url ?? '/', 'http://feedback'), sent))
    } catch (error) {
      const { status, message } = error instanceof Refusal ? error : { status: 500, message: String(error) }
      send(response, status, { message })
    }
  }
}

/**
 * Web pages reach this port too, but the engine marks what they send, and a name that a page has led here stands in
 * `host`.
 */
function identify({ headers, socket }: IncomingMessage): string {
  const isFromPage = headers.origin !== undefined || headers['sec-fetch-site'] !== undefined
  if (isFromPage || headers.host !== `127.0.0.1:${socket.localPort}`)
    throw new Refusal(403, 'not for web pages')
  const key = /^Bearer ([0-9a-f]{64})$/.exec(headers.authorization ?? '')?.[1]
  if (key === undefined) throw new Refusal(401, 'a key is missing')
  return createHash('sha256').update(key).digest('hex')
}

type Sent = Readonly<Record<string, unknown>>

function answer(store: FeedbackStore, owner: string, url: URL, sent: Sent | undefined): object {
  const [, , idText, part] = url.pathname.split('/')
  if (!/^\/feedback(\/\d+(\/(read|messages))?)?$/.test(url.pathname)) throw new Refusal(404, 'no such place')
  if (idText === undefined) {
    if (!sent) return listPage(store, owner, url.searchParams)
    const feedback = readNewFeedback(sent)
    if (!feedback) throw new Refusal(400, 'something is missing')
    return store.add(owner, feedback)
  }
  const id = Number(idText)
  const found = store.find(id, owner)
  if (!found) throw new Refusal(404, 'no such feedback')
  if (part === 'read' && sent) {
    store.markRead(id)
    return store.find(id, owner) as object
  }
  if (part !== 'messages') return found
  if (!sent) return store.messages(id, Number(url.searchParams.get('before')) || undefined)
  const { body } = sent
  if (typeof body !== 'string' || body.trim() === '') throw new Refusal(400, 'the message is empty')
  return store.say(id, 'user', body)
}

function listPage(store: FeedbackStore, owner: string, query: URLSearchParams): object {
  const whole = (name: string, from: number, to: number) =>
    Math.min(Math.max(Math.trunc(Number(query.get(name))) || from, from), to)
  const [page, pageSize] = [whole('page', 1, 1e6), whole('pageSize', 1, 100)]
  return { ...store.list(owner, { limit: pageSize, offset: (page - 1) * pageSize }), page, pageSize }
}

async function readJson(request: IncomingMessage): Promise<Sent> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    length += chunk.length
    if (length > longestRequest) throw new Refusal(413, 'too long')
    chunks.push(chunk)
  }
  try {
    const value: unknown = JSON.parse(Buffer.concat(chunks).toString('utf8'))
    if (typeof value === 'object' && value !== null) return value as Sent
  } catch {}
  throw new Refusal(400, 'not understood')
}

function send(response: ServerResponse, status: number, value: object): void {
  response.writeHead(status, { 'content-type': 'application/json', 'cache-control': 'no-store' })
  response.end(JSON.stringify(value))
}
