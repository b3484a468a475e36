import { useAtomValue } from 'jotai'
import { ChevronRight, Pencil, Trash2 } from 'lucide-react'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../design/lists/SettingsSection.tsx'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { dateFormat } from '../../l10n/date_format.ts'
import { appLocaleProvider, currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { isSyncActiveProvider } from '../service/sync_status.ts'
import { removeDevice, renameThisDevice } from './device_actions.tsx'
import { displayNameFor } from './device_directory.ts'
import styles from './SyncDeviceRows.module.css'
import {
  deviceDirectoryProvider,
  localDeviceProvider,
  type SyncDevice,
  syncDevicesProvider,
} from './sync_devices.ts'

/** This device's name, and the way to the others. */
export function SyncDeviceRows() {
  const texts = useTexts().browser.cloudSync
  const here = useAtomValue(localDeviceProvider).value
  const directory = useAtomValue(deviceDirectoryProvider)
  // What the others are called is sealed as well.
  const isOpen = useAtomValue(isSyncActiveProvider)
  return (
    <>
      <SettingsRow
        title={texts.localDeviceName}
        subtitle={here && displayNameFor(directory, here.id, here.name)}
        trailing={<ChevronRight aria-hidden size={16} />}
        data-testid="local-sync-device-name"
        onTap={() => void renameThisDevice()}
      />
      {isOpen && (
        <SettingsRow
          title={texts.syncedDevices}
          trailing={<ChevronRight aria-hidden size={16} />}
          data-testid="synced-devices"
          onTap={() => void showDevices()}
        />
      )}
    </>
  )
}

function showDevices(): Promise<void> {
  // Another one may have come since the last run.
  store.set(syncDevicesProvider)
  return showGlassSheet(() => ({
    title: currentTranslations().browser.cloudSync.syncedDevices,
    children: <DeviceList />,
  }))
}

function DeviceList() {
  const texts = useTexts().browser.cloudSync
  const { phase, value = [] } = useAtomValue(syncDevicesProvider)
  return (
    <div className={styles.list}>
      {phase === 'loading' && <Spinner />}
      {phase === 'failed' && <p>{texts.deviceOperationFailed}</p>}
      {value.length > 0 && (
        <SettingsSection data-testid="synced-device-list">
          {value.map((device) => (
            <DeviceRow key={device.device_id} device={device} />
          ))}
        </SettingsSection>
      )}
    </div>
  )
}

const platforms: Readonly<Record<string, string>> = {
  macos: 'macOS',
  ohos: 'HarmonyOS',
  ios: 'iOS',
  windows: 'Windows',
  linux: 'Linux',
  android: 'Android',
}

function DeviceRow({ device }: { readonly device: SyncDevice }) {
  const texts = useTexts().browser.cloudSync
  const locale = useAtomValue(appLocaleProvider)
  const directory = useAtomValue(deviceDirectoryProvider)
  const here = useAtomValue(localDeviceProvider).value
  const { device_id: id, platform, app_version: version } = device
  const isHere = id === here?.id
  const name = displayNameFor(directory, id, device.device_name)
  const system = platforms[platform.toLowerCase()] ?? platform
  const lastSynced = new Date(device.last_synced_at)
  const time = Number.isNaN(lastSynced.getTime())
    ? ''
    : dateFormat(locale, { dateStyle: 'short', timeStyle: 'short' }).format(lastSynced)
  const Icon = isHere ? Pencil : Trash2
  return (
    <SettingsRow
      title={name}
      subtitle={`${system} · ${version}\n${time}`}
      trailing={
        <>
          {isHere && <span className={styles.badge}>{texts.thisDevice}</span>}
          <Icon aria-label={isHere ? texts.renameDevice : texts.removeDevice} size={16} />
        </>
      }
      data-testid={`synced-device-${id}`}
      onTap={() => void (isHere ? renameThisDevice() : removeDevice(id, name))}
    />
  )
}
