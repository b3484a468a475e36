import { existsSync, readFileSync } from 'node:fs'
import type { AddressInfo, Server as NetServer } from 'node:net'
import { join } from 'node:path'
import { type ServiceAddresses, servicesFileName } from '../protocol/services.ts'

/** Where the feedback service on this computer keeps what it is given. */
export const feedbackFileName = 'feedback_service.sqlite'

export type Services = Readonly<Record<string, unknown>>

/** What a person has set in the place of the services on this computer, and beside them. */
export function readServices(supportFolder: string): Services {
  const path = join(supportFolder, servicesFileName)
  if (!existsSync(path)) return {}
  return understood(() => JSON.parse(readFileSync(path, 'utf8')) as Services) ?? {}
}

/** What can't be understood counts as not set: everything then stays here, and the screens say so. */
export function understood<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch (error) {
    console.error(`${servicesFileName} is not used: ${(error as Error).message}`)
    return undefined
  }
}

export function serviceAddresses({
  site,
  feedback,
  userscripts,
  extensionStore,
}: Services): ServiceAddresses {
  const read = () => ({
    site: webAddress(site),
    feedback: webAddress(feedback),
    userscripts: webAddress(userscripts),
    extensionStore: webAddress(extensionStore),
  })
  return understood(read) ?? {}
}

/** Without a slash at its end. */
export function webAddress(value: unknown): string | undefined {
  if (value === undefined || value === '') return value
  const url = typeof value === 'string' ? URL.parse(value) : null
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:')
    throw new Error(`${JSON.stringify(value)} is no web address`)
  return `${url.origin}${url.pathname}`.replace(/\/+$/, '')
}

/** Under which name and address the core reaches it; none where a person wants none. */
export function feedbackServiceOf({ feedback }: ServiceAddresses, own: NetServer) {
  if (feedback === '') return undefined
  if (feedback !== undefined) return { name: feedback, address: feedback }
  return {
    name: 'this computer',
    address: `http://127.0.0.1:${(own.address() as AddressInfo).port}`,
    isHere: true,
  }
}
