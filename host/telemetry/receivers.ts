import type { ReceiverName } from '../../protocol/telemetry.ts'
import { type Services, understood, webAddress } from '../services.ts'

/** Who is told of faults, starts and use: only whom the person has named, and then only after their consent. */
export interface Receivers {
  /** The address of a project with its public key, as `https://KEY@faults.example/1`. */
  readonly faults?: URL | undefined
  readonly analytics?: { readonly address: URL; readonly appKey: string } | undefined
  readonly activity?: URL | undefined
}

export const environment = 'production'

export function receiversIn({ faults, analytics, activity }: Services): Receivers {
  const read = <T>(value: unknown, as: (value: unknown) => T) =>
    value === undefined || value === '' ? undefined : understood(() => as(value))
  return {
    faults: read(faults, projectOf),
    analytics: read(analytics, analyticsOf),
    activity: read(activity, (value) => new URL(webAddress(value) as string)),
  }
}

export function receiverNames(receivers: Receivers): readonly ReceiverName[] {
  return (Object.keys(receivers) as ReceiverName[]).filter((name) => receivers[name])
}

function projectOf(value: unknown): URL {
  const address = webAddress(value)
  const url = new URL(value as string)
  const { username, password, search, hash } = url
  if (username && !password && !search && !hash && address !== url.origin) return url
  throw new Error('the address for faults needs a key and a project, as in https://KEY@faults.example/1')
}

function analyticsOf(value: unknown): { address: URL; appKey: string } {
  const { address, appKey } = value as Record<string, unknown>
  if (!address || typeof appKey !== 'string' || !/^A-SH-[A-Za-z\d]+$/.test(appKey))
    throw new Error('analytics takes an address and an appKey, as in A-SH-0123456789')
  const url = new URL(webAddress(address) as string)
  if (url.href === `${url.origin}/`) return { address: url, appKey }
  throw new Error('the address for analytics has no path')
}
