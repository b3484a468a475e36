import { atom } from 'jotai'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { SerialTaskChain } from '../../core_bridge/runtime/serial_task_chain.ts'
import { store } from '../../platform/store.ts'
import { fetchPackage, installPackage } from '../installed/install_package.ts'
import {
  type ExtensionStoreRef,
  packageDownloadUrl,
  parseExtensionStoreUrl,
  storePageUrl,
} from '../stores/extension_stores.ts'
import type { CatalogNews } from './catalog.ts'
import { confirmExtensionInstall } from './confirm_install.tsx'

/** Somebody wants an extension of a store. */
export interface ExtensionStoreInstallRequest {
  /** The tab whose page has asked; none when another screen has. */
  readonly tabId?: string
  readonly extensionId: string
  readonly pageUrl: string
  readonly displayName?: string | undefined
}

export interface ExtensionInstallProgress {
  readonly receivedBytes: number
  readonly totalBytes?: number | undefined
  /** All of it is here, and is being checked and installed. */
  readonly completed: boolean
}

/** The packages of this store don't run here. */
export class UnsupportedStoreError extends Error {}

export type WorkspaceExtensionInstall = { readonly request: ExtensionStoreInstallRequest } & (
  | { readonly stage: 'checking' }
  | { readonly stage: 'running'; readonly progress: ExtensionInstallProgress }
  | { readonly stage: 'succeeded'; readonly extension: InstalledWebExtension }
  | { readonly stage: 'failed'; readonly error: unknown }
)

const installs = atom<ReadonlyMap<string, WorkspaceExtensionInstall>>(new Map())
/** By the extension, in the order in which they began. */
export const extensionInstallsProvider = atom((get) => get(installs))

const stops = new Map<string, AbortController>()
const succeededMs = 2400
const failedMs = 8000
/** One after the other, as two packages of one extension would be in each other's way. */
const turns = new SerialTaskChain()

export function installInTurn<T>(install: () => Promise<T>): Promise<T> {
  return turns.add(install)
}

export function isUnderWay(install: WorkspaceExtensionInstall | undefined): boolean {
  return install?.stage === 'checking' || install?.stage === 'running'
}

export async function runStoreInstall(
  request: ExtensionStoreInstallRequest,
  ref: ExtensionStoreRef,
): Promise<void> {
  const { extensionId } = request
  if (isUnderWay(store.get(installs).get(extensionId))) return
  const stop = new AbortController()
  stops.set(extensionId, stop)
  set({ request, stage: 'checking' })
  try {
    const extension = await installInTurn(() => install(request, ref, stop.signal))
    if (stop.signal.aborted) return
    if (extension) set({ request, stage: 'succeeded', extension }, succeededMs)
    else remove(extensionId)
  } catch (error) {
    if (!stop.signal.aborted) set({ request, stage: 'failed', error }, failedMs)
  }
}

async function install(
  request: ExtensionStoreInstallRequest,
  ref: ExtensionStoreRef,
  signal: AbortSignal,
): Promise<InstalledWebExtension | undefined> {
  const url = packageDownloadUrl(ref)
  if (url === undefined) throw new UnsupportedStoreError('Its packages can not run in this engine')
  if (signal.aborted) return undefined
  const news = { sourceUrl: storePageUrl(ref), installed: true }
  return fetchAndInstall(request, { url, signal, isAllowed: confirmExtensionInstall, news })
}

interface PackageToInstall {
  readonly url: string
  readonly signal?: AbortSignal
  readonly isAllowed: Parameters<typeof installPackage>[1]
  readonly news: CatalogNews
}

async function fetchAndInstall(
  request: ExtensionStoreInstallRequest,
  { url, signal, isAllowed, news }: PackageToInstall,
): Promise<InstalledWebExtension | undefined> {
  let progress: ExtensionInstallProgress = { receivedBytes: 0, completed: false }
  const report = (news: Partial<ExtensionInstallProgress>) => {
    progress = { ...progress, ...news }
    const known = store.get(installs).get(request.extensionId)
    // Somebody may have pressed the store's own button while the library brings it.
    const isOther = isUnderWay(known) && known?.request !== request
    if (!signal?.aborted && !isOther) set({ request, stage: 'running', progress })
  }
  report({})
  const read = await fetchPackage({ url, id: request.extensionId }, report, signal)
  if (!read) return undefined
  report({ completed: true })
  return installPackage(read, isAllowed, news)
}

/** For the account's library: it tells by itself what has come of it, and is shown only while it is under way. */
export function installForLibrary(
  request: ExtensionStoreInstallRequest,
  wanted: PackageToInstall,
): Promise<InstalledWebExtension | undefined> {
  const { extensionId } = request
  return installInTurn(() => fetchAndInstall(request, wanted)).finally(() => {
    if (store.get(installs).get(extensionId)?.request === request) remove(extensionId)
  })
}

/** Only until the package is here: what is being installed goes on. */
export function cancelInstall({ extensionId }: ExtensionStoreInstallRequest): void {
  const current = store.get(installs).get(extensionId)
  if (!isUnderWay(current) || (current?.stage === 'running' && current.progress.completed)) return
  stops.get(extensionId)?.abort()
  remove(extensionId)
}

export function retryInstall(request: ExtensionStoreInstallRequest): void {
  const ref = parseExtensionStoreUrl(request.pageUrl)
  if (ref) void runStoreInstall(request, ref)
}

/** What a person has seen, unless another one has begun meanwhile. */
export function removeFinishedInstall(install: WorkspaceExtensionInstall): void {
  const { extensionId } = install.request
  if (store.get(installs).get(extensionId) === install && !isUnderWay(install)) remove(extensionId)
}

function set(install: WorkspaceExtensionInstall, forMs?: number): void {
  const { extensionId, tabId } = install.request
  store.set(installs, new Map(store.get(installs)).set(extensionId, install))
  if (forMs !== undefined && tabId !== undefined) setTimeout(() => removeFinishedInstall(install), forMs)
}

function remove(extensionId: string): void {
  const left = new Map(store.get(installs))
  left.delete(extensionId)
  store.set(installs, left)
}
