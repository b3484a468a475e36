import assert from 'node:assert/strict'
import { X509Certificate } from 'node:crypto'
import type { AddressInfo } from 'node:net'
import { test } from 'node:test'
import { createServer } from 'node:tls'
import { fetchServerCertificate, readCertificate } from './certificates_reader.ts'

// Signed by itself, valid for a hundred years, for this test alone.
const cert = `-----BEGIN CERTIFICATE-----
MIIB7DCCAZOgAwIBAgIUVpQob5eYZYbyYaMB/lVtlXN7s0swCgYIKoZIzj0EAwIw
SzESMBAGA1UEAwwJc2hvcC50ZXN0MRYwFAYDVQQKDA1FeGFtcGxlLCBJbmMuMQww
CgYDVQQLDANXZWIxDzANBgNVBAsMBlNlY29uZDAgFw0yNjEyMzAwNTAxMTBaGA8y
MTI2MTIwNjA1MDExMFowSzESMBAGA1UEAwwJc2hvcC50ZXN0MRYwFAYDVQQKDA1F
eGFtcGxlLCBJbmMuMQwwCgYDVQQLDANXZWIxDzANBgNVBAsMBlNlY29uZDBZMBMG
ByqGSM49AgEGCCqGSM49AwEHA0IABOluq/i7AFqDUautzbRs+T2oUjC8siPsYAJk
ja59Di4Y7y+z9toEQgfa/sTO4IqjfmyxWGweMf+E/hwaPEQMMjSjUzBRMB0GA1Ud
DgQWBBQLeYiPCc9iLAGPWvZymnG7WrbQgjAfBgNVHSMEGDAWgBQLeYiPCc9iLAGP
WvZymnG7WrbQgjAPBgNVHRMBAf8EBTADAQH/MAoGCCqGSM49BAMCA0cAMEQCIAb8
g7zSSNet0xzJ2lxFj235eAVOZOHbCII82Lb+S1LNAiBKcmZBp/qHZdDDkE9VDiow
EBOnK1Te3jKGJzxAcGqL3w==
-----END CERTIFICATE-----`
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgG2QL4rceSd0JseAI
Cmev42EonYHbIONouXdi5Wcv7bChRANCAATpbqv4uwBag1Grrc20bPk9qFIwvLIj
7GACZI2ufQ4uGO8vs/baBEIH2v7EzuCKo35ssVhsHjH/hP4cGjxEDDI0
-----END PRIVATE KEY-----`

test('a server that nobody vouches for still shows its certificate, and a person can read it', async (t) => {
  const server = createServer({ cert, key }).listen(0, '127.0.0.1')
  t.after(() => server.close())
  await new Promise((resolve) => server.once('listening', resolve))

  const der = await fetchServerCertificate(`https://127.0.0.1:${(server.address() as AddressInfo).port}/x`)
  assert(der)
  const name = {
    CName: 'shop.test',
    DName: 'CN=shop.test, O=Example\\, Inc., OU=Web, OU=Second',
    OName: 'Example, Inc.',
    UName: 'Web',
  }
  const { validFromDate, validToDate, raw } = new X509Certificate(cert)
  assert.deepEqual(readCertificate(der), {
    issuedBy: name,
    issuedTo: name,
    validNotAfterDate: validToDate,
    validNotBeforeDate: validFromDate,
    x509Certificate: raw,
  })
})

test('no server and no certificate are no failure', async () => {
  assert.equal(await fetchServerCertificate('https://127.0.0.1:1/'), undefined)
  const bytes = Uint8Array.of(1, 2, 3)
  assert.deepEqual(readCertificate(bytes), { x509Certificate: bytes })
})
