import { atom } from 'jotai'
import { store } from '../../platform/store.ts'

/** All endings that sites can have. The list is large: it comes once the first frame stands. */
const endings = atom<{ readonly parse?: typeof import('tldts').parse }>({})
endings.onMount = () => void loadSiteNames()
/** Raised when names can be told apart better than before. */
export const siteNamesProvider = atom((get) => get(endings))

export async function loadSiteNames(): Promise<void> {
  const { parse } = await import('tldts')
  store.set(endings, { parse })
}

/** The part of a host that names its site. */
export function siteOf(host: string): string | undefined {
  const { domain, isIcann, isPrivate } = lookUp(host) ?? {}
  return isIcann || isPrivate ? (domain ?? undefined) : undefined
}

/** Names that are only given in homes, companies and examples. */
const localEnding =
  /\.(corp|example|home|internal|intranet|lan|local|localdomain|localhost|private|test)\.?$/i

/** Whether a site can be called so. Until the list is there, each can. */
export function canBeSite(host: string): boolean {
  const { isIcann, isPrivate } = lookUp(host) ?? { isIcann: true }
  return isIcann || isPrivate || localEnding.test(host)
}

function lookUp(host: string) {
  return store.get(endings).parse?.(host, { allowPrivateDomains: true })
}
