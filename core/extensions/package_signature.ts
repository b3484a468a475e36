import { createHash, createVerify } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { copyFile, open } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import type { PackageFault } from '../../protocol/extensions.ts'
import { type Fields, readFields as readMessage } from './protobuf.ts'

/** Not what it says it is. */
export class UntrustedPackageError extends Error {
  readonly fault: PackageFault

  constructor(reason: string, fault: PackageFault = 'changed') {
    super(reason)
    this.fault = fault
  }
}

const signatureContext = Buffer.from('CRX3 SignedData\0')
const longestHeader = 1024 * 1024

/** Numbers of the header's fields. */
const rsaProofs = 2
const ecdsaProofs = 3
const signedData = 10000

export interface SignedPackage {
  readonly id: string
  /** Public, in base64. */
  readonly key: string
}

/** Answers nothing for a plain archive, as many makers offer beside the stores. Nobody has signed it. */
export async function openPackage(file: string, archive: string): Promise<SignedPackage | undefined> {
  if (!(await isArchive(file))) return checkSignature(file, archive)
  await copyFile(file, archive)
  return undefined
}

async function isArchive(file: string): Promise<boolean> {
  const handle = await open(file)
  try {
    const start = Buffer.alloc(4)
    await handle.read(start, 0, 4, 0)
    return start.equals(Buffer.from('PK\x03\x04', 'latin1'))
  } finally {
    await handle.close()
  }
}

/** The next version from the same place is the same extension. No key of a maker is like this, so it is none of theirs. */
export function identityByName(name: string): SignedPackage {
  const key = Buffer.from(`unsigned ${name}`)
  return { id: idOf(key), key: key.toString('base64') }
}

/**
 * Checks that everybody who has signed the package has signed these very bytes, and that it belongs to the id that it
 * names. Only the archive in it is written to `archive`.
 */
async function checkSignature(file: string, archive: string): Promise<SignedPackage> {
  const { header, length } = await readHeader(file)
  const signed = header.get(signedData)?.[0] ?? refuse('it is not signed')
  const id = readFields(signed).get(1)?.[0] ?? refuse('it names no id')
  const proofs = [...(header.get(rsaProofs) ?? []), ...(header.get(ecdsaProofs) ?? [])].map((proof) => {
    const fields = readFields(proof)
    const [key] = fields.get(1) ?? []
    const [signature] = fields.get(2) ?? []
    if (!key || !signature) return refuse('a signature is not whole')
    const check = createVerify('sha256')
    const signedLength = Buffer.alloc(4)
    signedLength.writeUInt32LE(signed.length)
    check.update(signatureContext).update(signedLength).update(signed)
    return { key, signature, check }
  })
  await pipeline(
    createReadStream(file, { start: length }),
    async function* (chunks: AsyncIterable<Buffer>) {
      for await (const chunk of chunks) {
        for (const { check } of proofs) check.update(chunk)
        yield chunk
      }
    },
    createWriteStream(archive, { mode: 0o600 }),
  )
  const isSigned = ({ key, signature, check }: (typeof proofs)[number]) => {
    try {
      return check.verify({ key, format: 'der', type: 'spki' }, signature)
    } catch {
      return false
    }
  }
  if (!proofs.every(isSigned)) refuse('its signature does not fit: it has been changed')
  const own = proofs.find(({ key }) => idBytesOf(key).equals(id))
  if (!own) return refuse('it is signed by somebody else than its maker')
  return { id: idOf(own.key), key: own.key.toString('base64') }
}

/** The engine's form of it: sixteen letters from a to p for each eight bytes of the key's digest. */
export function idOf(key: Buffer): string {
  return idBytesOf(key)
    .toString('hex')
    .replace(/./g, (digit) => String.fromCharCode(97 + Number.parseInt(digit, 16)))
}

function idBytesOf(key: Buffer): Buffer {
  return createHash('sha256').update(key).digest().subarray(0, 16)
}

async function readHeader(file: string): Promise<{ header: Fields; length: number }> {
  const handle = await open(file)
  try {
    const start = Buffer.alloc(12)
    await handle.read(start, 0, 12, 0)
    if (start.toString('latin1', 0, 4) !== 'Cr24') refuse('it is no extension package', 'noPackage')
    if (start.readUInt32LE(4) !== 3) refuse('its form is too old', 'forOlderBrowsers')
    const length = start.readUInt32LE(8)
    if (length > longestHeader) refuse('its header is too long')
    const header = Buffer.alloc(length)
    const { bytesRead } = await handle.read(header, 0, length, 12)
    if (bytesRead < length) refuse('it is not whole')
    return { header: readFields(header), length: 12 + length }
  } finally {
    await handle.close()
  }
}

function readFields(message: Buffer): Fields {
  try {
    return readMessage(message)
  } catch (error) {
    return refuse((error as Error).message)
  }
}

function refuse(reason: string, fault?: PackageFault): never {
  throw new UntrustedPackageError(reason, fault)
}
