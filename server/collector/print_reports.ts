import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { collector } from './collector.ts'

const port = Number(process.argv[2] ?? 8790)
const server = createServer(
  collector(({ kind, content }) => console.log(`\n${kind}\n${JSON.stringify(content, null, 2)}`)),
)
server.listen(port, '127.0.0.1', () => {
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  const services = {
    faults: `http://0123456789abcdef0123456789abcdef@${host}/1`,
    analytics: { address: `http://${host}`, appKey: 'A-SH-0123456789' },
    activity: `http://${host}/activity`,
  }
  console.log(`Prints what the browser sends to it. In services.json:\n${JSON.stringify(services, null, 2)}`)
})
