import assert from 'node:assert/strict'
import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { test } from 'node:test'
import { isOfSameUser } from './requester.ts'

test('a program of the same user is known by its connection', {
  skip: process.platform !== 'linux',
}, async (t) => {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const client = connect(port, '127.0.0.1')
  const [socket] = (await once(server, 'connection')) as [Socket]
  t.after(() => {
    client.destroy()
    server.close()
  })
  assert.equal(await isOfSameUser(socket), true)
  const { remoteAddress, remotePort, localPort } = socket
  assert.equal(await isOfSameUser({ remoteAddress, remotePort, localPort: 1 } as Socket), false)
  const getuid = t.mock.method(process as Required<typeof process>, 'getuid', () => 4711)
  assert.equal(await isOfSameUser({ remoteAddress, remotePort, localPort } as Socket), false)
  getuid.mock.restore()
})
