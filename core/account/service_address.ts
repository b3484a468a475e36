import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isThisMachine } from '../../protocol/local_addresses.ts'
import { servicesFileName } from '../../protocol/services.ts'
import { refuse } from './refusals.ts'

type Services = Readonly<Record<string, unknown>>

/** The address of the account's service, as the person has set it. */
export function readServiceAddress(supportFolder: string): string | undefined {
  try {
    const { account } = readServices(supportFolder)
    return typeof account === 'string' ? safeServiceAddress(account) : undefined
  } catch {
    return undefined
  }
}

/** What else stands in the file stays. */
export function writeServiceAddress(supportFolder: string, address: string): void {
  const path = join(supportFolder, servicesFileName)
  let services: Services
  try {
    services = readServices(supportFolder)
  } catch {
    // To write it anew would lose what the person has set.
    refuse('unreadableServices')
  }
  const unfinished = `${path}.new`
  writeFileSync(unfinished, `${JSON.stringify({ ...services, account: address }, null, 2)}\n`)
  renameSync(unfinished, path)
}

/** Without a slash at its end. Nothing for one that others on the way could read along. */
export function safeServiceAddress(typed: string): string | undefined {
  const text = typed.trim()
  const hasScheme = /^[a-z]+:\/\//i.test(text)
  const named = URL.parse(hasScheme ? text : `https://${text}`)
  const isHere = named !== null && isThisMachine(named.hostname)
  // A server on this computer has hardly a certificate.
  const url = isHere && !hasScheme ? URL.parse(`http://${text}`) : named
  if (url?.protocol !== 'https:' && !(url?.protocol === 'http:' && isHere)) return undefined
  if (url.username !== '' || url.password !== '') return undefined
  return `${url.origin}${url.pathname}`.replace(/\/+$/, '')
}

function readServices(supportFolder: string): Services {
  const path = join(supportFolder, servicesFileName)
  if (!existsSync(path)) return {}
  const services: unknown = JSON.parse(readFileSync(path, 'utf8'))
  if (typeof services !== 'object' || services === null || Array.isArray(services))
    throw new Error('no object')
  return services as Services
}
