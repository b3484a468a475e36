import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'

/** Nobody can own this name, so Safe Browsing can be tried with it. */
const ofOurOwn = 'harmful.test/'

/** The first 8 bytes of each address's hash, one after the other. `HarmfulSites` in the window looks them up. */
export function hashHarmfulSites(filterList: string): Uint8Array {
  const rules = filterList.split(/\r?\n/).flatMap((line) => /^\|\|([^$^]+)/.exec(line)?.[1] ?? [])
  const addresses = rules.map((rule) => (rule.includes('/') ? rule : `${rule}/`).toLowerCase())
  const hashes = new Set([ofOurOwn, ...addresses].map((address) => hash(address).toString('hex')))
  return Buffer.from([...hashes].sort().join(''), 'hex')
}

function hash(address: string): Buffer {
  return createHash('sha256').update(address).digest().subarray(0, 8)
}

if (import.meta.main) {
  const list = process.argv[2]
  if (!list) throw new Error('name the filter list of harmful sites')
  writeFileSync(
    new URL('../../app/webview/protection/harmful_sites.bin', import.meta.url),
    hashHarmfulSites(readFileSync(list, 'utf8')),
  )
}
