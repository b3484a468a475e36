import { useAtomValue } from 'jotai'
import { ArrowUpRight, ChevronDown, Settings, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import {
  extensionEngine,
  type InstalledWebExtension,
  listExtensionCatalog,
} from '../../../protocol/extensions.ts'
import { callCore } from '../../core_bridge/runtime/core_link.ts'
import { GlassSwitch } from '../../design/controls/GlassSwitch.tsx'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../design/lists/SettingsSection.tsx'
import { FlagReveal } from '../../design/motion/components/FlagReveal.tsx'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { isSyncActiveProvider } from '../../sync/service/sync_status.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { AccessList } from '../look/AccessList.tsx'
import { wordsForAccess } from '../look/access_words.ts'
import { ExtensionIcon } from '../look/ExtensionIcon.tsx'
import { openOptionsPage } from '../pages/options_page.ts'
import {
  type ExtensionStoreRef,
  extensionStores,
  parseExtensionStoreUrl,
  storePageUrl,
} from '../stores/extension_stores.ts'
import { ExecutionNotice } from './ExecutionNotice.tsx'
import styles from './ExtensionDetails.module.css'
import {
  busyExtensionsProvider,
  confirmAndUninstallEverywhere,
  confirmAndUninstallExtension,
  letIntoPrivateBrowsing,
  switchExtension,
} from './management_actions.ts'
import { openStoreAddress } from './open_store.ts'

/** All about one extension of this device, and what can be done with it. */
export async function showExtensionDetails(id: string): Promise<void> {
  const then = await showGlassSheet<() => unknown>(() => ({
    showCloseButton: true,
    children: <Details id={id} />,
  }))
  await then?.()
}

function Details({ id }: { readonly id: string }) {
  const extension = useAtomValue(installedExtensionsProvider)?.find((each) => each.id === id)
  return extension ? <Known extension={extension} /> : null
}

function Known({ extension }: { readonly extension: InstalledWebExtension }) {
  const { extensions: texts, plugins } = useTexts().browser
  const { id, name, version, description, icon, enabled, isAllowedInPrivateBrowsing } = extension
  const isBusy = useAtomValue(busyExtensionsProvider).has(id)
  const isSynced = useAtomValue(isSyncActiveProvider)
  const leave = useDismissEnclosingSheet()
  const source = useStoreOf(id)
  const whenFree = (change: (id: string, isOn: boolean) => Promise<void>) =>
    isBusy ? undefined : (isOn: boolean) => void change(id, isOn)
  return (
    <div className={styles.details} data-testid="browser-extension-details">
      <header className={styles.head}>
        <ExtensionIcon {...{ id, name, icon }} size={56} framed />
        <div>
          <h2>{name}</h2>
          <p>
            {texts.version({ version })} ·{' '}
            {source ? extensionStores[source.store].displayName : texts.localPackageSource}
          </p>
        </div>
      </header>
      {description && <p className={styles.description}>{description}</p>}
      <SettingsSection>
        <SettingsRow
          title={texts.filterEnabled}
          trailing={
            <GlassSwitch
              value={enabled}
              onChanged={whenFree(switchExtension)}
              data-testid="browser-extension-enabled"
            />
          }
        />
        <SettingsRow
          title={texts.privateBrowsing}
          trailing={
            <GlassSwitch
              value={isAllowedInPrivateBrowsing}
              onChanged={whenFree(letIntoPrivateBrowsing)}
              data-testid="browser-extension-private"
            />
          }
        />
        <Permissions extension={extension} />
      </SettingsSection>
      <ExecutionNotice extension={extension} />
      <SettingsSection>
        {enabled && extension.surface.optionsPage !== undefined && (
          <SettingsRow
            title={plugins.settings}
            leading={<Settings aria-hidden size={18} />}
            data-testid="browser-extension-options"
            onTap={() => void leave(() => openOptionsPage(extension))}
          />
        )}
        {source && (
          <SettingsRow
            title={texts.openStorePage}
            leading={<ArrowUpRight aria-hidden size={18} />}
            onTap={() => void leave(() => openStoreAddress(storePageUrl(source)))}
          />
        )}
        <SettingsRow
          title={texts.removeDevice}
          leading={<Trash2 aria-hidden size={18} color="var(--danger)" />}
          data-testid="browser-extension-remove-device"
          onTap={() => void leave(() => confirmAndUninstallExtension(extension))}
        />
        {isSynced && (
          <SettingsRow
            title={texts.removeEverywhere}
            leading={<Trash2 aria-hidden size={18} color="var(--danger)" />}
            data-testid="browser-extension-remove-everywhere"
            onTap={() => void leave(() => confirmAndUninstallEverywhere(extension))}
          />
        )}
      </SettingsSection>
    </div>
  )
}

function Permissions({ extension }: { readonly extension: InstalledWebExtension }) {
  const texts = useTexts().browser.extensions
  const [isOpen, setIsOpen] = useState(false)
  const items = wordsForAccess([...extension.permissions, ...extension.origins])
  const hasSome = items.length > 0
  return (
    <div>
      <SettingsRow
        title={texts.permissionsTitle}
        trailing={
          <span className={styles.count} data-open={isOpen || undefined}>
            {texts.permissionItems({ count: items.length })}
            {hasSome && <ChevronDown aria-hidden size={16} />}
          </span>
        }
        data-testid="browser-extension-permissions"
        onTap={hasSome ? () => setIsOpen(!isOpen) : undefined}
      />
      <FlagReveal visible={isOpen}>
        <div className={styles.permissions}>
          <AccessList items={items} />
        </div>
      </FlagReveal>
    </div>
  )
}

/** Where it came from, as the catalog knows. */
function useStoreOf(id: string): ExtensionStoreRef | undefined {
  const [ref, setRef] = useState<ExtensionStoreRef>()
  useEffect(() => {
    void callCore(listExtensionCatalog, { engine: extensionEngine }).then((records) =>
      setRef(parseExtensionStoreUrl(records.find((record) => record.id === id)?.sourceUrl)),
    )
  }, [id])
  return ref
}
