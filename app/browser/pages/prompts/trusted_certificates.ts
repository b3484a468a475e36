import type { ServerTrustChallenge } from '../../../../protocol/web_view/web_view.ts'
import { SerialTaskChain } from '../../../core_bridge/runtime/serial_task_chain.ts'
import { readSupportTextFile, writeSupportTextFile } from '../../../platform/support_files.ts'

/** A certificate that the engine refuses and the person has accepted, for one host. */
interface TrustedCertificate {
  readonly host: string
  /** Its bytes (DER) in Base64. */
  readonly certificateDer: string
}

const fileName = 'browser-certificate-trust'

export class CertificateTrustStore {
  readonly #isStored: boolean
  #certificates: Promise<readonly TrustedCertificate[]> | undefined
  readonly #writes = new SerialTaskChain()

  constructor({ isStored }: { isStored: boolean }) {
    this.#isStored = isStored
  }

  async isTrusted(challenge: ServerTrustChallenge): Promise<boolean> {
    const shown = certificateOf(challenge)
    if (!shown) return false
    return (await this.#load()).some(
      ({ host, certificateDer }) => isSameHost(host, shown.host) && certificateDer === shown.certificateDer,
    )
  }

  /** A host has one such certificate at most: the last one accepted. */
  trust(challenge: ServerTrustChallenge): Promise<void> {
    const accepted = certificateOf(challenge)
    return this.#writes.add(async () => {
      if (!accepted) return
      const others = (await this.#load()).filter(({ host }) => !isSameHost(host, accepted.host))
      const certificates = [...others, accepted]
      if (this.#isStored) await writeSupportTextFile(fileName, JSON.stringify(certificates))
      this.#certificates = Promise.resolve(certificates)
    })
  }

  /** For requests that the engine doesn't make. */
  async accepted(): Promise<readonly { readonly host: string; readonly certificateDer: Uint8Array }[]> {
    await this.#writes.ended
    return (await this.#load()).map(({ host, certificateDer }) => ({
      host,
      certificateDer: Uint8Array.fromBase64(certificateDer),
    }))
  }

  forgetAll(): Promise<void> {
    return this.#writes.add(async () => {
      if (this.#isStored) await writeSupportTextFile(fileName, '[]')
      this.#certificates = undefined
    })
  }

  #load(): Promise<readonly TrustedCertificate[]> {
    this.#certificates ??= this.#isStored ? readStored() : Promise.resolve([])
    return this.#certificates
  }
}

async function readStored(): Promise<readonly TrustedCertificate[]> {
  const text = await readSupportTextFile(fileName).catch(() => undefined)
  try {
    const stored: unknown = JSON.parse(text ?? '[]')
    return Array.isArray(stored) ? stored.filter(isCertificate) : []
  } catch {
    return []
  }
}

function isCertificate(value: unknown): value is TrustedCertificate {
  const { host, certificateDer } = (value ?? {}) as Record<string, unknown>
  return typeof host === 'string' && typeof certificateDer === 'string'
}

function certificateOf({ protectionSpace }: ServerTrustChallenge): TrustedCertificate | undefined {
  const { host, sslCertificate } = protectionSpace
  const der = sslCertificate?.x509Certificate
  return host && der?.length ? { host: host.toLowerCase(), certificateDer: der.toBase64() } : undefined
}

function isSameHost(one: string, other: string): boolean {
  return one.toLowerCase() === other.toLowerCase()
}
