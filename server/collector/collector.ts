import type { IncomingMessage, RequestListener } from 'node:http'

/** One thing that the browser has told, as whoever takes it would understand it. */
export interface Told {
  readonly kind: 'fault' | 'usage' | 'activity'
  /** Nothing counts twice. */
  readonly id: string
  readonly content: Readonly<Record<string, unknown>>
}

const longestRequest = 8 * 1024 * 1024

/** Takes all that the browser may send, for tests and for whoever wants to see it. It keeps nothing. */
export function collector(hear: (told: Told) => void): RequestListener {
  const known = new Set<string>()
  return async (request, response) => {
    try {
      for (const told of read(request, await bodyOf(request))) {
        if (known.has(told.id)) continue
        known.add(told.id)
        hear(told)
      }
      response.writeHead(200, { 'content-type': 'application/json' }).end('{}')
    } catch (error) {
      response.writeHead(400).end((error as Error).message)
    }
  }
}

function read({ method, url = '', headers }: IncomingMessage, body: string): readonly Told[] {
  if (method !== 'POST') throw new Error('nothing is given here')
  if (/^\/api\/[^/]+\/envelope\/$/.test(url)) {
    if (!/sentry_key=\w+/.test(String(headers['x-sentry-auth']))) throw new Error('a key is missing')
    const [head = '', , event = ''] = body.split('\n')
    return [{ kind: 'fault', id: JSON.parse(head).event_id, content: JSON.parse(event) }]
  }
  const sent: unknown = JSON.parse(body)
  if (url !== '/api/v0/events') {
    const content = sent as Told['content']
    if (typeof content.id !== 'string') throw new Error('an id is missing')
    return [{ kind: 'activity', id: content.id, content }]
  }
  if (!headers['app-key']) throw new Error('a key is missing')
  return (sent as Told['content'][]).map((content) => ({
    kind: 'usage',
    id: `${content.sessionId} ${content.timestamp} ${content.eventName}`,
    content,
  }))
}

async function bodyOf(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    length += chunk.length
    if (length > longestRequest) throw new Error('too long')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks).toString('utf8')
}
