import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { TestEnd } from './test_end.ts'

type Page = string | ((request: IncomingMessage, response: ServerResponse) => void)

/** A web site on this machine: pages by path, as HTML or answered by hand. */
export function startTestSite(test: TestEnd, pages: Readonly<Record<string, Page>>) {
  return startTestServer(test, (request, response) => {
    const page = pages[new URL(request.url ?? '/', 'http://site').pathname]
    if (typeof page === 'function') return page(request, response)
    response.writeHead(page === undefined ? 404 : 200, { 'content-type': 'text/html; charset=utf-8' })
    response.end(page ?? 'not found')
  })
}

/** For a server that goes and comes back. The system gives only higher ones to those who name none. */
export async function portToKeep(): Promise<number> {
  for (;;) {
    const port = 20_000 + Math.floor(Math.random() * 10_000)
    const server = createServer().listen(port, '127.0.0.1')
    const isFree = await new Promise((resolve) => {
      server.once('listening', () => server.close(() => resolve(true)))
      server.once('error', () => resolve(false))
    })
    if (isFree) return port
  }
}

/** Anything that answers, on this machine. */
export async function startTestServer(test: TestEnd, answer: RequestListener) {
  const server = createServer(answer)
  server.listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const close = () => {
    server.closeAllConnections()
    server.close()
  }
  test.after(close)
  const { port } = server.address() as AddressInfo
  return {
    port,
    /** As if the network were gone. */
    close,
    origin: `http://127.0.0.1:${port}`,
    url: (path: string) => `http://127.0.0.1:${port}${path}`,
  }
}
