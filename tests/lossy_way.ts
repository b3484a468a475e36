import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { TestContext } from 'node:test'

/** Between a browser and its server: it lets answers get lost, and may do something worse then. */
export async function lossyWay(test: TestContext, server: string) {
  let losses = 0
  let heard = ''
  let worse: () => Promise<void> = async () => {}
  const way = createServer((asked, response) => {
    const { method, url, headers } = asked
    const passed = request(`${server}${url}`, { method, headers }, async (answer) => {
      const body = await new Response(answer as unknown as ReadableStream).bytes()
      if (losses-- > 0) {
        await worse()
        response.destroy()
      } else response.writeHead(answer.statusCode ?? 500, answer.headers).end(body)
    })
    passed.on('error', () => response.destroy())
    asked.on('data', (part) => {
      heard += part
    })
    asked.pipe(passed)
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => way.once('listening', resolve))
  test.after(() => {
    way.closeAllConnections()
    way.close()
  })
  return {
    address: `http://127.0.0.1:${(way.address() as AddressInfo).port}`,
    /** Every key of a flow or a session that has passed. */
    keys: () => new Set(heard.match(/[0-9a-f]{64}/g)),
    lose(count: number, then = worse) {
      losses = count
      worse = then
    },
  }
}
