import { sha256 } from '@noble/hashes/sha2.js'

/** A list of web sites and single pages. It holds hashes alone: it can tell of an address, and names none. */
export class HarmfulSites {
  readonly #hashes: ReadonlySet<bigint>

  /** The first 8 bytes of each hash, one after the other. */
  constructor(hashes: Uint8Array) {
    this.#hashes = new Set(new BigUint64Array(hashes.slice().buffer))
  }

  has(url: string): boolean {
    return listedForms(url).some((address) => this.#hashes.has(hash(address)))
  }
}

function hash(address: string): bigint {
  return new BigUint64Array(sha256(new TextEncoder().encode(address)).slice(0, 8).buffer)[0] as bigint
}

/** A whole site is listed as `host/`, which stands for the hosts below it too. */
function listedForms(url: string): string[] {
  const { hostname = '', pathname = '', search = '' } = URL.parse(url.toLowerCase()) ?? {}
  // A dot at its end leads to the same host.
  const names = hostname.replace(/\.$/, '').split('.')
  const hosts = names.slice(0, -1).map((_, index) => names.slice(index).join('.'))
  return hosts.flatMap((host) => [`${host}/`, host + pathname, host + pathname + search])
}
