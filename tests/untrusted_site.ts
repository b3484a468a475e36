import type { RequestListener } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import type { TestEnd } from './test_end.ts'

// Signed by themselves, valid for a hundred years, for these tests alone.
export const identities = {
  one: {
    cert: `-----BEGIN CERTIFICATE-----
MIIBoDCCAUegAwIBAgIUd5uoQs5aEnUgc3gEfvH7Pj7tpOYwCgYIKoZIzj0EAwIw
JTERMA8GA1UEAwwIb25lLnRlc3QxEDAOBgNVBAoMB0V4YW1wbGUwIBcNMjYxMjMw
MDUyNzUxWhgPMjEyNjEyMDYwNTI3NTFaMCUxETAPBgNVBAMMCG9uZS50ZXN0MRAw
DgYDVQQKDAdFeGFtcGxlMFkwEwYHKoZIzj0CAQYIKoZIzj0DAQcDQgAEpyKUvYSw
n5vHImMIpzVY5vzBWAkcwivPgWFdWM9ESr28yBYaSYCiuxbSxVUT9HOA7q07IwNx
T8YA2zVDjxlYcKNTMFEwHQYDVR0OBBYEFIqcuNxTJoCN52olgidcdOQEMXSMMB8G
A1UdIwQYMBaAFIqcuNxTJoCN52olgidcdOQEMXSMMA8GA1UdEwEB/wQFMAMBAf8w
CgYIKoZIzj0EAwIDRwAwRAIgW9BkcAkdBDPPw8osMEBa9RLlzEIYqazT2z/5LFpP
lm8CIHt3SSwoiWAOleECWimmtpWvSTqgwyuK3Pdp3yXMvMbY
-----END CERTIFICATE-----`,
    key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQg117AidBHqzg+x9Ug
5O/If8p7aVhXh7I2fOGydcZgUUuhRANCAASnIpS9hLCfm8ciYwinNVjm/MFYCRzC
K8+BYV1Yz0RKvbzIFhpJgKK7FtLFVRP0c4DurTsjA3FPxgDbNUOPGVhw
-----END PRIVATE KEY-----`,
  },
  two: {
    cert: `-----BEGIN CERTIFICATE-----
MIIBoTCCAUegAwIBAgIUFFe2hkU9MidvCS4/eZgJBAO+dDowCgYIKoZIzj0EAwIw
JTERMA8GA1UEAwwIdHdvLnRlc3QxEDAOBgNVBAoMB0V4YW1wbGUwIBcNMjYxMjMw
MDUyNzUxWhgPMjEyNjEyMDYwNTI3NTFaMCUxETAPBgNVBAMMCHR3by50ZXN0MRAw
DgYDVQQKDAdFeGFtcGxlMFkwEwYHKoZIzj0CAQYIKoZIzj0DAQcDQgAEBufvVNCT
x7nY7d4N7uTKfSc6tvVtVxJ+3BrEVefmUWxOjoMsEu+nm1TM+L4dTMTMXiDEVz58
3wlW3gnxMCv81qNTMFEwHQYDVR0OBBYEFLy8Pbm0gyKYnPdPDcnsgUII6i/FMB8G
A1UdIwQYMBaAFLy8Pbm0gyKYnPdPDcnsgUII6i/FMA8GA1UdEwEB/wQFMAMBAf8w
CgYIKoZIzj0EAwIDSAAwRQIhAKlJ8/zxa1SmmJhob+GxzVhCzaBBBreh2AtSMibL
a0+NAiAJAlmbBv0d9DtNqjDhizs3l5MXOYi778UgRYDB7Cv+Ig==
-----END CERTIFICATE-----`,
    key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgOQs9Hb58NYPHj00O
+m+8/cQYgHjydNhiPq+K7uHwtNWhRANCAAQG5+9U0JPHudjt3g3u5Mp9Jzq29W1X
En7cGsRV5+ZRbE6OgywS76ebVMz4vh1MxMxeIMRXPnzfCVbeCfEwK/zW
-----END PRIVATE KEY-----`,
  },
}

/** A site with a certificate that nobody vouches for. */
export async function startUntrustedSite(
  test: TestEnd,
  identity: keyof typeof identities,
  listener: RequestListener,
): Promise<string> {
  const server = createServer(identities[identity], listener).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  test.after(() => {
    server.closeAllConnections()
    server.close()
  })
  return `https://127.0.0.1:${(server.address() as AddressInfo).port}/`
}
