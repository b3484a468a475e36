import { atom } from 'jotai'
import type {
  ExtensionCatalogRecord,
  ExtensionRestoreIssue,
  ReadExtensionPackage,
} from '../../../protocol/extensions.ts'
import { store } from '../../platform/store.ts'
import { logWarning } from '../../telemetry/app_logger.ts'
import { showExtensionError } from '../extension_errors.ts'
import { PackageFetchError } from '../installed/install_package.ts'
import { installedExtensionsProvider, refreshExtensions } from '../installed/installed_extensions.ts'
import { setAllowedInPrivateBrowsing, setEnabled, uninstall } from '../installed/manage_extensions.ts'
import { confirmExtensionInstall } from '../installs/confirm_install.tsx'
import { installForLibrary, installInTurn } from '../installs/installs.ts'
import { packageDownloadUrl, storePageUrl } from '../stores/extension_stores.ts'
import { extensionLibraryProvider, noteRecovery, readLibrary } from './extension_library.ts'
import { type LibraryEntry, missingHere } from './library_entries.ts'

const scope = 'WorkspaceExtensionInstalls'
let isAsked = false
let underWay: Promise<void> | undefined

/** Makes this device as the person wants it. Whoever asks during a pass gets one more after it. */
export function followCatalog(): Promise<void> {
  isAsked = true
  underWay ??= passUntilDone().finally(() => {
    underWay = undefined
  })
  return underWay
}

async function passUntilDone(): Promise<void> {
  while (isAsked) {
    isAsked = false
    await pass().catch((error) => logWarning('extension_sync_background_failed', { scope, error }))
  }
}

async function pass(): Promise<void> {
  await refreshExtensions()
  await readLibrary()
  for (const record of store.get(extensionLibraryProvider)?.catalog ?? []) {
    await installInTurn(() => applyRecord(record)).catch((error) =>
      logWarning('extension_sync_intent_failed', { scope, error }),
    )
  }
  const library = store.get(extensionLibraryProvider)
  for (const entry of library ? missingHere(library) : []) {
    // Whoever signs out meanwhile wants none of them.
    if (store.get(extensionLibraryProvider)) await restore(entry, (read) => isGranted(read, entry.record))
  }
}

async function applyRecord({
  id,
  installed,
  enabled,
  privateBrowsing,
}: ExtensionCatalogRecord): Promise<void> {
  const here = store.get(installedExtensionsProvider)?.find((each) => each.id === id)
  if (!here) return
  if (!installed) return uninstall(id)
  if (here.enabled !== enabled) await setEnabled(id, enabled)
  if (here.isAllowedInPrivateBrowsing !== privateBrowsing)
    await setAllowedInPrivateBrowsing(id, privateBrowsing)
}

/** Nobody is there to be asked: it may have what the person has allowed on another device, and no more. */
async function isGranted(
  read: ReadExtensionPackage,
  { grantedPermissions }: ExtensionCatalogRecord,
): Promise<boolean> {
  return [...read.permissions, ...read.origins].every((right) => grantedPermissions.includes(right))
}

const asked = atom<ReadonlySet<string>>(new Set<string>())
/** Those that the person waits for. */
export const comingFromLibraryProvider = atom((get) => get(asked))

/** When the person asks for them, who then says what each may do. */
export async function installFromLibrary(entries: readonly LibraryEntry[]): Promise<void> {
  const wanted = entries.filter(({ record }) => !store.get(asked).has(record.id))
  store.set(asked, new Set([...store.get(asked), ...wanted.map(({ record }) => record.id)]))
  for (const entry of wanted) {
    await restore(entry, confirmExtensionInstall).catch(showExtensionError)
    store.set(asked, new Set([...store.get(asked)].filter((id) => id !== entry.record.id)))
  }
}

async function restore(
  { record, source }: LibraryEntry,
  isAllowed: (read: ReadExtensionPackage) => Promise<boolean>,
): Promise<void> {
  const { id } = record
  const url = source && packageDownloadUrl(source)
  if (!source || url === undefined) return
  await noteRecovery(id, { state: 'attempting', reason: undefined })
  let reason: ExtensionRestoreIssue | undefined
  try {
    // As the other devices have it, and not as a new one would be.
    const { enabled, privateBrowsing } = record
    const installed = await installForLibrary(
      { extensionId: id, pageUrl: storePageUrl(source), displayName: record.name },
      { url, isAllowed, news: { enabled, privateBrowsing, installed: true } },
    )
    if (!installed) reason = 'permissionRequired'
  } catch (error) {
    logWarning('extension_restore_failed', { scope, error })
    reason = error instanceof PackageFetchError ? 'downloadFailed' : 'installFailed'
  }
  if (reason) await noteRecovery(id, { state: 'failed', reason })
  else await applyRecord({ ...record, installed: true })
  await readLibrary()
}
