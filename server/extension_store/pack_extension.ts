import { createHash, createSign, generateKeyPairSync, type KeyObject } from 'node:crypto'
import { crc32 } from 'node:zlib'

export interface MakerKeys {
  readonly publicKey: KeyObject
  readonly privateKey: KeyObject
}

/** Every version of an extension is signed with the same keys: they are its identity. */
export function makeKeys(): MakerKeys {
  return generateKeyPairSync('ec', { namedCurve: 'P-256' })
}

export function extensionIdOf({ publicKey }: MakerKeys): string {
  const digest = createHash('sha256').update(spkiOf(publicKey)).digest('hex').slice(0, 32)
  return digest.replace(/./g, (digit) => String.fromCharCode(97 + Number.parseInt(digit, 16)))
}

/** A signed package, as stores hand it out. */
export function packExtension(files: Readonly<Record<string, string | Buffer>>, keys: MakerKeys): Buffer {
  const archive = zip(files)
  const key = spkiOf(keys.publicKey)
  const signed = field(1, createHash('sha256').update(key).digest().subarray(0, 16))
  const signature = createSign('sha256')
    .update('CRX3 SignedData\0')
    .update(uint32(signed.length))
    .update(signed)
    .update(archive)
    .sign(keys.privateKey)
  const proof = Buffer.concat([field(1, key), field(2, signature)])
  const header = Buffer.concat([field(3, proof), field(10000, signed)])
  return Buffer.concat([Buffer.from('Cr24'), uint32(3), uint32(header.length), header, archive])
}

function spkiOf(key: KeyObject): Buffer {
  return key.export({ type: 'spki', format: 'der' })
}

function field(number: number, content: Buffer): Buffer {
  return Buffer.concat([varint(number * 8 + 2), varint(content.length), content])
}

function varint(value: number): Buffer {
  const bytes: number[] = []
  for (let rest = value; ; rest = Math.floor(rest / 128)) {
    if (rest < 128) return Buffer.from([...bytes, rest])
    bytes.push((rest % 128) + 128)
  }
}

function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(value)
  return bytes
}

/** Without compression. */
function zip(files: Readonly<Record<string, string | Buffer>>): Buffer {
  const parts: Buffer[] = []
  const directory: Buffer[] = []
  let place = 0
  for (const [path, given] of Object.entries(files)) {
    const name = Buffer.from(path)
    const content = Buffer.from(given)
    // Version, UTF-8 names, no compression, no time, 1 January 1980.
    const common = Buffer.from([20, 0, 0, 8, 0, 0, 0, 0, 33, 0])
    const sizes = Buffer.concat([uint32(crc32(content)), uint32(content.length), uint32(content.length)])
    const names = Buffer.from([name.length & 255, name.length >> 8, 0, 0])
    const local = Buffer.concat([Buffer.from('PK\x03\x04'), common, sizes, names, name, content])
    const entry = [Buffer.from('PK\x01\x02'), Buffer.from([20, 0]), common, sizes, names, Buffer.alloc(10)]
    directory.push(...entry, uint32(place), name)
    parts.push(local)
    place += local.length
  }
  const count = Object.keys(files).length
  const counts = Buffer.from([0, 0, 0, 0, count & 255, count >> 8, count & 255, count >> 8])
  const entries = Buffer.concat(directory)
  const end = [Buffer.from('PK\x05\x06'), counts, uint32(entries.length), uint32(place), Buffer.alloc(2)]
  return Buffer.concat([...parts, entries, ...end])
}
