import type { Protocol } from 'puppeteer-core'
import { isThisMachine } from '../../protocol/local_addresses.ts'
import type {
  URLProtectionSpace,
  URLProtectionSpaceAuthenticationMethod,
} from '../../protocol/web_view/web_view.ts'

const authenticationMethods: Partial<Record<string, URLProtectionSpaceAuthenticationMethod>> = {
  basic: 'NSURLAuthenticationMethodHTTPBasic',
  digest: 'NSURLAuthenticationMethodHTTPDigest',
  negotiate: 'NSURLAuthenticationMethodNegotiate',
  ntlm: 'NSURLAuthenticationMethodNTLM',
}

/** Where a name and a password are asked for. */
export function describeProtectionSpace(
  { source, origin, scheme, realm }: Protocol.Fetch.AuthChallenge,
  url: string,
): URLProtectionSpace {
  const { hostname, port, protocol } = new URL(origin)
  const isSecure = protocol === 'https:'
  return {
    authenticationMethod: authenticationMethods[scheme.toLowerCase()] ?? 'NSURLAuthenticationMethodDefault',
    host: hostname,
    port: Number(port || (isSecure ? 443 : 80)),
    protocol: protocol.slice(0, -1),
    realm,
    receivesCredentialSecurely: isSecure || isThisMachine(hostname) || scheme.toLowerCase() === 'digest',
    ...(source === 'Proxy' && {
      proxyType: url.startsWith('https:')
        ? 'NSURLProtectionSpaceHTTPSProxy'
        : 'NSURLProtectionSpaceHTTPProxy',
    }),
  }
}
