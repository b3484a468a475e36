import type { InstalledWebExtension, ReadExtensionPackage } from '../../../protocol/extensions.ts'
import { store } from '../../platform/store.ts'
import { readSupportTextFile, writeSupportTextFile } from '../../platform/support_files.ts'
import { isObject, parseJsonObject } from '../../settings/preferences/preference_formats.ts'
import { logWarning } from '../../telemetry/app_logger.ts'
import { fetchPackage, installPackage, PackageFetchError } from '../installed/install_package.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { packageDownloadUrl, parseExtensionStoreUrl } from '../stores/extension_stores.ts'
import { readCatalog } from './catalog.ts'
import { confirmExtensionInstall } from './confirm_install.tsx'
import { installInTurn } from './installs.ts'

const stateFile = 'extension_updates'
const hourMs = 3_600_000
const dayMs = 24 * hourMs

interface UpdateState {
  readonly checkedAtMs: number
  /** The version whose new rights the person has denied, by extension: it isn't offered again. */
  readonly denied: Readonly<Record<string, unknown>>
}

/** Brings newer versions from the stores, once a day. */
export function followUpdates(): void {
  const check = () =>
    updateWhenDue().catch((error) =>
      logWarning('extension_updates_failed', { scope: 'ExtensionUpdates', error }),
    )
  void check()
  // A timer of a day would begin anew with each start, and stand still while the computer sleeps.
  setInterval(check, hourMs)
  addEventListener('online', check)
}

let isChecking = false

async function updateWhenDue(): Promise<void> {
  if (isChecking || !navigator.onLine) return
  isChecking = true
  try {
    const state = await readState()
    const ageMs = Date.now() - state.checkedAtMs
    // A clock that was put back must not end the updates.
    if (ageMs >= 0 && ageMs < dayMs) return
    const startedAtMs = Date.now()
    let hasReachedAll = true
    const catalog = await readCatalog()
    for (const extension of store.get(installedExtensionsProvider) ?? []) {
      const sourceUrl = catalog.find(({ id }) => id === extension.id)?.sourceUrl
      if (!extension.enabled || sourceUrl === undefined) continue
      await installInTurn(() => update(extension, sourceUrl)).catch((error) => {
        // Stores answer so when there is nothing newer, too.
        if (error instanceof PackageFetchError && error.isFinal) return
        if (error instanceof PackageFetchError) hasReachedAll = false
        logWarning('extension_update_failed', { scope: 'ExtensionUpdates', error })
      })
    }
    // Else the next hour tries again, or the next start.
    if (hasReachedAll) await writeState({ ...(await readState()), checkedAtMs: startedAtMs })
  } finally {
    isChecking = false
  }
}

async function update({ id, version }: InstalledWebExtension, sourceUrl: string): Promise<void> {
  const ref = parseExtensionStoreUrl(sourceUrl)
  const url = ref && packageDownloadUrl(ref, version)
  if (url === undefined) return
  const read = await fetchPackage({ url, id }, () => {})
  if (read) await installPackage(read, mayReplace)
}

/** The old version runs on until the person has allowed what the new one wants besides. */
async function mayReplace(read: ReadExtensionPackage): Promise<boolean> {
  const { id, version, newAccess } = read
  if (!isNewerThanInstalled(read) || newAccess === undefined) return false
  if (newAccess.length === 0) return true
  if ((await readState()).denied[id] === version) return false
  const isAllowed = await confirmExtensionInstall(read)
  const state = await readState()
  if (!isAllowed) await writeState({ ...state, denied: { ...state.denied, [id]: version } })
  // It may have been removed meanwhile.
  return isAllowed && isNewerThanInstalled(read)
}

function isNewerThanInstalled({ id, version }: ReadExtensionPackage): boolean {
  const current = store.get(installedExtensionsProvider)?.find((each) => each.id === id)
  return current !== undefined && version.localeCompare(current.version, 'en', { numeric: true }) > 0
}

async function readState(): Promise<UpdateState> {
  const { checkedAtMs, denied } = parseJsonObject(await readSupportTextFile(stateFile))
  return { checkedAtMs: Number(checkedAtMs) || 0, denied: isObject(denied) ? denied : {} }
}

function writeState(state: UpdateState): Promise<void> {
  return writeSupportTextFile(stateFile, JSON.stringify(state))
}
