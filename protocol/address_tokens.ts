import { decodedPart } from './decoded_address.ts'

/** What opens an account or a document without a password, by the last word of its name. */
const tokens =
  /(?:^|[._-])(?:\w*token|key|api_?key|code|auth|authorization|session|\w*session_?id|\w*sid|secret|password|passwd|pwd|signature|sig|ticket|jwt|otp|credential|nonce)$/i
const words = /([a-z\d])([A-Z])/g

/** Behind such a step stands what a mail has brought. */
const keyedSteps =
  /(\/(?:reset|password|verify|confirm|activate|invite|invitation|magic|token|unsubscribe)[\w-]*\/)[\w.~%-]{12,}/gi

/** An address as others may read it: without what signs somebody in. All else stays as it was. */
export function withoutTokens(address: string): string {
  return address
    .replace(/^([a-z]+:\/\/)[^/?#@]*@/i, '$1')
    .replace(keyedSteps, '$1***')
    .replace(/([?&#;])([^=&#;?\s]+)=([^&#;?\s"'<>]+)/g, (whole, before, name, value) => {
      if (tokens.test(decodedPart(name).replace(words, '$1_$2'))) return `${before}${name}=***`
      // An address can carry another one.
      const plain = decodedPart(value)
      const inner = plain.includes('://') ? withoutTokens(plain) : plain
      return inner === plain ? whole : `${before}${name}=${encodeURIComponent(inner)}`
    })
}
