import { argon2, createHash, createHmac, randomBytes, randomInt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

const cost = { memory: 19 * 1024, passes: 2, parallelism: 1, tagLength: 32 }
const digest = promisify(argon2)

/** Keys are random and long: a plain hash of one tells nothing. */
export function hashOfKey(key: string): string {
  return createHash('sha256').update(key).digest('hex')
}

export function newCode(): string {
  return String(randomInt(1_000_000)).padStart(6, '0')
}

/** There are only a million codes. Without the flow's key, which is not stored, its hash gives none away. */
export function hashOfCode(code: string, key: string): string {
  return createHmac('sha256', key).update(code).digest('hex')
}

export async function hashOfPassword(password: string): Promise<string> {
  const nonce = randomBytes(16)
  const hash = await digest('argon2id', { message: password.normalize('NFC'), nonce, ...cost })
  return [nonce.toString('hex'), hash.toString('hex')].join(' ')
}

/** It takes as long where there is no password to compare with. */
export async function isPassword(password: string, stored: string | null): Promise<boolean> {
  const [nonce, hash] = (stored ?? `${'0'.repeat(32)} ${'0'.repeat(64)}`).split(' ') as [string, string]
  const given = await digest('argon2id', {
    message: password.normalize('NFC'),
    nonce: Buffer.from(nonce, 'hex'),
    ...cost,
  })
  return timingSafeEqual(given, Buffer.from(hash, 'hex')) && stored !== null
}
