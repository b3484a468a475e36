import { readFile, stat } from 'node:fs/promises'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import type { Server as NetServer } from 'node:net'
import { extname, join, normalize } from 'node:path'
import { http } from '../network/node_http.ts'
import { isPrivatePath } from '../protocol/private_content.ts'
import type { PrivateContents } from './private_contents.ts'
import { requesterOf } from './requester.ts'

const contentTypes: Record<string, string> = {
  '.bcmap': 'application/octet-stream',
  '.bin': 'application/octet-stream',
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.icc': 'application/octet-stream',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.map': 'application/json',
  '.pfb': 'application/octet-stream',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
}

/** The engine would write copies of them at every start, and never use one. */
const readOnce: ReadonlySet<string> = new Set(['application/octet-stream', 'text/javascript'])

type Answer = (response: ServerResponse) => void | Promise<void>

/** Serves the window's own files. Pages in tabs can reach this port too, and get nothing. */
export class AssetServer {
  readonly #answers = new Map<string, Answer>()
  readonly #folder: string
  readonly #contents: PrivateContents
  readonly #server: Server

  /** Takes over the port that was opened for it. */
  constructor(folder: string, port: NetServer, contents: PrivateContents) {
    this.#folder = folder
    this.#contents = contents
    this.#server = http.createServer((request, response) => void this.#serve(request, response)).listen(port)
    // The window's document comes over it and waits for the answer, for which the system takes 8 ms.
    this.#server.once('connection', requesterOf)
  }

  /** Answers one path by hand: the first document, or what must wait. */
  answer(path: string, answer: Answer): void {
    this.#answers.set(path, answer)
  }

  close(): void {
    this.#server.closeAllConnections()
    this.#server.close()
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.on('error', () => {})
    try {
      if (request.method !== 'GET' || !isFromWindow(request)) return refuse(response)
      const url = new URL(request.url ?? '/', 'http://vexlan.localhost')
      const path = url.pathname
      const answer = this.#answers.get(path)
      if (answer) await answer(response)
      else if (isPrivatePath(path)) await this.#contents.send(url, response)
      else await this.#sendFile(path, response)
    } catch {
      refuse(response)
    }
  }

  async #sendFile(path: string, response: ServerResponse): Promise<void> {
    const file = join(this.#folder, normalize(path))
    const type = contentTypes[extname(file)]
    if (!file.startsWith(this.#folder) || !type || !(await stat(file)).isFile()) return refuse(response)
    const caching = readOnce.has(type) ? 'no-store' : 'no-cache'
    response.writeHead(200, { 'content-type': type, 'cache-control': caching })
    response.end(await readFile(file))
  }
}

/**
 * The engine fetches the window's files itself, without a page behind it: only such requests have both marks, and
 * no page can set them.
 */
function isFromWindow({ headers }: IncomingMessage): boolean {
  return headers['sec-fetch-site'] === 'none' && headers['sec-fetch-mode'] === 'no-cors'
}

function refuse(response: ServerResponse): void {
  if (response.headersSent) response.destroy()
  else response.writeHead(404).end()
}
