import assert from 'node:assert/strict'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { testWindow } from '../../../../tests/test_window.ts'
import { CertificateTrustStore } from './trusted_certificates.ts'

const file = join(testWindow.supportFolder, 'browser-certificate-trust.txt')
const challenge = (host: string, ...der: number[]) => ({
  isForMainFrame: true,
  protectionSpace: { host, sslCertificate: { x509Certificate: Uint8Array.from(der) } },
})

test('a host has one accepted certificate, kept across restarts', async () => {
  writeFileSync(file, '{ broken')
  const store = new CertificateTrustStore({ isStored: true })
  assert.equal(await store.isTrusted(challenge('a.test', 1)), false)
  await Promise.all([
    store.trust(challenge('A.test', 1)),
    store.trust(challenge('b.test', 3)),
    store.trust(challenge('a.test', 2)),
    store.trust(challenge('c.test')),
  ])
  assert.deepEqual(JSON.parse(readFileSync(file, 'utf8')), [
    { host: 'b.test', certificateDer: 'Aw==' },
    { host: 'a.test', certificateDer: 'Ag==' },
  ])
  const restarted = new CertificateTrustStore({ isStored: true })
  const shown = [challenge('a.test', 1), challenge('A.TEST', 2), challenge('b.test', 2), challenge('c.test')]
  assert.deepEqual(await Promise.all(shown.map((each) => restarted.isTrusted(each))), [
    false,
    true,
    false,
    false,
  ])
})

test('what private windows accept reaches no file', async () => {
  const stored = readFileSync(file, 'utf8')
  const store = new CertificateTrustStore({ isStored: false })
  await store.trust(challenge('private.test', 1))
  assert.equal(await store.isTrusted(challenge('private.test', 1)), true)
  assert.equal(readFileSync(file, 'utf8'), stored)
  await store.forgetAll()
  assert.equal(await store.isTrusted(challenge('private.test', 1)), false)
})
