import { startRecord } from '../../platform/start_record.ts'

export type ExtensionStoreName = 'chrome' | 'edge' | 'firefox'

interface ExtensionStore {
  readonly displayName: string
  readonly origin: string
  readonly homePath: string
  readonly searchPath: string
  /** Firefox has packages of its own kind, which our engine can't run. */
  readonly packageKind: 'crx' | 'xpi'
  /** What its pages add to the name of an extension. */
  readonly titleEnd: RegExp
  itemOf(path: readonly string[]): string | undefined
  pagePath(item: string): string
}

/** An extension in a store: by its id, in Firefox's by a name of the store's own. */
export interface ExtensionStoreRef {
  readonly store: ExtensionStoreName
  readonly item: string
}

const standIn = startRecord.services?.extensionStore
const idForm = /^[a-p]{32}$/
const id = (text: string | undefined) => (text !== undefined && idForm.test(text) ? text : undefined)

export const extensionStores: Readonly<Record<ExtensionStoreName, ExtensionStore>> = {
  chrome: {
    displayName: 'Chrome Web Store',
    origin: standIn || 'https://chromewebstore.google.com',
    homePath: '/category/extensions',
    searchPath: '/search',
    packageKind: 'crx',
    titleEnd: /\s*[-–—|]\s*Chrome Web Store\s*$/i,
    itemOf: (path) => (path.length === 3 && path[0] === 'detail' ? id(path[2]) : undefined),
    pagePath: (item) => `/detail/extension/${item}`,
  },
  edge: {
    displayName: 'Microsoft Edge Add-ons',
    origin: 'https://microsoftedge.microsoft.com',
    homePath: '/addons/',
    searchPath: '/addons/search',
    packageKind: 'crx',
    titleEnd: /\s*[-–—|]\s*(?:Microsoft )?Edge Add[- ]?ons\s*$/i,
    itemOf: (path) =>
      (path.length === 3 || path.length === 4) && path[0] === 'addons' && path[1] === 'detail'
        ? id(path.at(-1))
        : undefined,
    pagePath: (item) => `/addons/detail/${item}`,
  },
  firefox: {
    displayName: 'Firefox Add-ons',
    origin: 'https://addons.mozilla.org',
    homePath: '/firefox/',
    searchPath: '/firefox/search/',
    packageKind: 'xpi',
    titleEnd: /\s*[-–—|]\s*(?:Get this Extension for .*Firefox.*|Firefox Add-ons)\s*$/i,
    itemOf([, product = '', kind, item = '', ...more]) {
      const isAddon = /^(firefox|android)$/.test(product) && kind === 'addon' && more.length === 0
      return isAddon && /^[a-z0-9][a-z0-9_-]{0,199}$/.test(item) ? item : undefined
    },
    pagePath: (item) => `/en-US/firefox/addon/${item}/`,
  },
}
const names = Object.keys(extensionStores) as ExtensionStoreName[]

/** Those whose extensions run here. */
export const offeredStores: readonly ExtensionStoreName[] =
  standIn === '' ? [] : names.filter((name) => extensionStores[name].packageKind === 'crx')

/** None for any page but that of one extension. */
export function parseExtensionStoreUrl(address: string | undefined): ExtensionStoreRef | undefined {
  const url = URL.parse(address ?? '')
  if (url?.username !== '' || url.password !== '') return undefined
  const store = names.find((name) => extensionStores[name].origin === url.origin)
  const item = store && extensionStores[store].itemOf(url.pathname.split('/').filter((part) => part !== ''))
  return store && item !== undefined ? { store, item } : undefined
}

export function storePageUrl({ store, item }: ExtensionStoreRef): string {
  const { origin, pagePath } = extensionStores[store]
  return origin + pagePath(item)
}

export function storeHomeUrl(store: ExtensionStoreName): string {
  const { origin, homePath } = extensionStores[store]
  return origin + homePath
}

export function storeSearchUrl(store: ExtensionStoreName, name: string): string {
  const { origin, searchPath } = extensionStores[store]
  return `${origin}${searchPath}?${new URLSearchParams({ q: name })}`
}

const engineVersion = '144.0.0.0'

/**
 * None where the store has packages that don't run here. A store that knows the installed version sends only a newer
 * one.
 */
export function packageDownloadUrl(
  { store, item }: ExtensionStoreRef,
  installedVersion?: string,
): string | undefined {
  const known = installedVersion === undefined ? '' : `&v=${installedVersion}`
  if (store === 'chrome') {
    const query = new URLSearchParams({
      response: 'redirect',
      prodversion: engineVersion,
      acceptformat: 'crx3',
      x: `id=${item}${known}&uc`,
    })
    return `${standIn || 'https://clients2.google.com'}/service/update2/crx?${query}`
  }
  if (store === 'firefox') return undefined
  const query = new URLSearchParams({
    response: 'redirect',
    prod: 'edgecrx',
    prodversion: engineVersion,
    acceptformat: 'crx3',
    x: `id=${item}${known}&installsource=ondemand&uc`,
  })
  return `https://edge.microsoft.com/extensionwebstorebase/v1/crx?${query}`
}

/** The name of the extension on the page of a store; none where the page says only which store it is. */
export function nameInTitle(title: string, { store }: ExtensionStoreRef): string | undefined {
  const { titleEnd, displayName } = extensionStores[store]
  const name = title.replace(titleEnd, '').trim()
  return name === '' || name.toLowerCase() === displayName.toLowerCase() ? undefined : name
}
