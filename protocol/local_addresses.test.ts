import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isLocalAddress, isThisMachine } from './local_addresses.ts'

test('addresses of this machine and its network are known however they are written', () => {
  const local = ['127.0.0.1', '0.0.0.0', '192.168.1.1', '100.64.0.1', '::', '::1', '::ffff:8.8.8.8']
  const others = ['fe80::1%eth0', 'fd00:0:0::2', '0:0:0:0:0:0:0:1', '64:ff9b::7f00:1', '255.255.255.255']
  const far = [
    '64:ff9b::808:808',
    '8.8.8.8',
    '198.18.0.1',
    '172.32.0.1',
    '192.0.1.1',
    '2001:4860:4860::8888',
    '::2',
    '1::',
  ]
  assert.deepEqual(
    [...local, ...others].filter((address) => !isLocalAddress(address)),
    [],
  )
  assert.deepEqual(far.filter(isLocalAddress), [])
})

test('what is sent to this machine passes nobody else', () => {
  const here = ['localhost', 'wiki.localhost', '127.0.0.1', '127.1.2.3', '[::1]']
  const elsewhere = ['intranet', '192.168.1.1', '127.0.0.1.example.com', 'localhost.example.com', '[fe80::1]']
  assert.deepEqual([...here, ...elsewhere].filter(isThisMachine), here)
})
