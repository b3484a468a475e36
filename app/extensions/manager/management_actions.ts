import { atom } from 'jotai'
import type { ExtensionCatalogRecord, InstalledWebExtension } from '../../../protocol/extensions.ts'
import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { isActive, syncStatusProvider } from '../../sync/service/sync_status.ts'
import { syncSoon } from '../../sync/synced_screens.ts'
import { showExtensionError } from '../extension_errors.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { setAllowedInPrivateBrowsing, setEnabled, uninstall } from '../installed/manage_extensions.ts'
import { recordInCatalog, saveInCatalog } from '../installs/catalog.ts'
import { readLibrary } from '../library/extension_library.ts'

const busy = atom<ReadonlySet<string>>(new Set<string>())
/** Extensions that something is being done with. */
export const busyExtensionsProvider = atom((get) => get(busy))

/** One thing at a time with each extension. What has not worked is told. */
async function runExtensionAction(id: string, action: () => Promise<void>): Promise<void> {
  if (store.get(busy).has(id)) return
  store.set(busy, new Set([...store.get(busy), id]))
  try {
    await action()
  } catch (error) {
    await showExtensionError(error)
  } finally {
    store.set(busy, new Set([...store.get(busy)].filter((each) => each !== id)))
  }
}

async function recordChange(id: string): Promise<void> {
  const extension = store.get(installedExtensionsProvider)?.find((each) => each.id === id)
  if (extension) await recordInCatalog(extension)
}

export function switchExtension(id: string, enabled: boolean): Promise<void> {
  return runExtensionAction(id, async () => {
    await setEnabled(id, enabled)
    await recordChange(id)
  })
}

export function letIntoPrivateBrowsing(id: string, isAllowed: boolean): Promise<void> {
  return runExtensionAction(id, async () => {
    await setAllowedInPrivateBrowsing(id, isAllowed)
    await recordChange(id)
  })
}

function unlockedAccount(): string | undefined {
  const status = store.get(syncStatusProvider)
  return isActive(status) ? status.accountId : undefined
}

/** The other devices follow with their next runs. */
export async function confirmAndUninstallEverywhere(record: ExtensionCatalogRecord): Promise<void> {
  const { id, name } = record
  const account = unlockedAccount()
  const isSure = await showGlassConfirmDialog(() => {
    const texts = currentTranslations().browser.extensions
    return {
      title: texts.uninstallTitle({ name }),
      message: texts.removeEverywhereDescription({ name }),
      cancel: { label: texts.cancel },
      confirm: {
        label: texts.removeEverywhere,
        isDestructive: true,
        testId: 'browser-extension-confirm-uninstall-everywhere',
      },
    }
  })
  // Somebody else's library is none of it.
  if (!isSure || account === undefined || account !== unlockedAccount()) return
  await runExtensionAction(id, async () => {
    await saveInCatalog({ ...record, installed: false })
    if (store.get(installedExtensionsProvider)?.some((each) => each.id === id)) await uninstall(id)
    else await readLibrary()
    void syncSoon()
  })
}

export async function confirmAndUninstallExtension({ id, name }: InstalledWebExtension): Promise<void> {
  const isSure = await showGlassConfirmDialog(() => {
    const texts = currentTranslations().browser.extensions
    return {
      title: texts.uninstallTitle({ name }),
      message: texts.uninstallDescription,
      cancel: { label: texts.cancel },
      confirm: {
        label: texts.removeDevice,
        isDestructive: true,
        testId: 'browser-extension-confirm-uninstall',
      },
    }
  })
  if (isSure) await runExtensionAction(id, () => uninstall(id))
}
