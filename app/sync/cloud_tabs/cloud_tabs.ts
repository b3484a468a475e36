import { atom } from 'jotai'
import type { CloudTabRecord } from '../../../protocol/sync.ts'
import { activeWindowProvider, openTab } from '../../browser/workspace/workspace.ts'
import { runRepositoryAction, throwFailure } from '../../core_bridge/runtime/repository_support.ts'
import { presentActionError } from '../../design/overlays/action_errors.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { displayNameFor } from '../devices/device_directory.ts'
import { deviceDirectoryProvider } from '../devices/sync_devices.ts'
import { type Loaded, loadedSource } from '../loaded_source.ts'
import { isSyncActiveProvider, syncStatusProvider } from '../service/sync_status.ts'
import { syncCalls } from '../sync_calls.ts'

export interface CloudDevice {
  readonly id: string
  readonly name: string
  readonly updatedAtMs: number
  readonly tabs: readonly CloudTabRecord[]
}

const accountId = atom((get) => get(syncStatusProvider).accountId)
const lastSyncedAtMs = atom((get) => get(syncStatusProvider).lastSyncedAt?.getTime())

export const otherDeviceTabsProvider = loadedSource(async (get) => {
  get(accountId)
  get(lastSyncedAtMs)
  // Whoever uses this computer after them has no business there.
  if (!get(isSyncActiveProvider)) return []
  const result = await runRepositoryAction('sync.otherDeviceTabs', syncCalls.otherDeviceTabs)
  throwFailure(result)
  return result.outcome === 'success' ? result.value : []
})

/** What is open on the person's other devices. */
export const cloudTabsProvider = atom((get): Loaded<readonly CloudDevice[]> => {
  const { value = [], ...answer } = get(otherDeviceTabsProvider)
  const listed = get(deviceDirectoryProvider)
  const known = value.map(({ device }) => [device.deviceId, device.deviceName] as const)
  const directory = new Map([...known, ...listed])
  const devices = value.map(({ device, tabs }) => ({
    id: device.deviceId,
    name: displayNameFor(directory, device.deviceId, device.deviceName),
    updatedAtMs: Number(device.updatedAtMs),
    tabs,
  }))
  return { ...answer, value: devices.filter(({ tabs }) => tabs.length > 0) }
})

export async function openCloudTab({ url }: CloudTabRecord): Promise<void> {
  const window = store.get(activeWindowProvider)
  if (!window) return
  const opened = await openTab({ windowId: window.id, url, focus: true, openerTabId: window.activeTabId })
  if (opened.outcome !== 'failure') return
  await presentActionError(opened.error, currentTranslations().browser.bookmarkHome.deviceTabs)
}
