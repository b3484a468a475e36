import { useAtomValue } from 'jotai'
import { ChevronDown, CloudDownload, Settings, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { GlassSwitch } from '../../design/controls/GlassSwitch.tsx'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../design/lists/SettingsSection.tsx'
import { FlagReveal } from '../../design/motion/components/FlagReveal.tsx'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { installFromLibrary } from '../library/restore_extensions.ts'
import { AccessList } from '../look/AccessList.tsx'
import { wordsForAccess } from '../look/access_words.ts'
import { ExtensionIcon } from '../look/ExtensionIcon.tsx'
import { openOptionsPage } from '../pages/options_page.ts'
import { extensionStores } from '../stores/extension_stores.ts'
import { ElsewhereSection } from './ElsewhereSection.tsx'
import { ExecutionNotice } from './ExecutionNotice.tsx'
import styles from './ExtensionDetails.module.css'
import { type KnownExtension, useKnownExtension } from './known_extension.ts'
import {
  busyExtensionsProvider,
  confirmAndUninstallEverywhere,
  confirmAndUninstallExtension,
  letIntoPrivateBrowsing,
  switchExtension,
} from './management_actions.ts'
import { uncoverWorkspace } from './open_store.ts'
import { issueLabel } from './restore_issues.ts'

/** All about one extension of this device or of the account, and what can be done with it. */
export async function showExtensionDetails(id: string): Promise<void> {
  const then = await showGlassSheet<() => unknown>(() => ({
    showCloseButton: true,
    children: <Details id={id} />,
  }))
  await then?.()
}

function Details({ id }: { readonly id: string }) {
  const extension = useKnownExtension(id)
  return extension ? <Known extension={extension} /> : null
}

interface KnownProps {
  readonly extension: KnownExtension
}

function Known({ extension }: KnownProps) {
  const texts = useTexts().browser.extensions
  const { id, name, version, description, source, here } = extension
  const origin = source ? extensionStores[source.store].displayName : texts.localPackageSource
  return (
    <div className={styles.details} data-testid="browser-extension-details">
      <header className={styles.head}>
        <ExtensionIcon {...{ id, name }} icon={here?.icon ?? new Uint8Array()} size={56} framed />
        <div>
          <h2>{name}</h2>
          <p>{version === '' ? origin : `${texts.version({ version })} · ${origin}`}</p>
        </div>
      </header>
      {description !== '' && <p className={styles.description}>{description}</p>}
      <SettingsSection>
        <Switches extension={extension} />
        <Arrival extension={extension} />
        <Permissions extension={extension} />
      </SettingsSection>
      {here && <ExecutionNotice extension={here} />}
      <Removal extension={extension} />
      <ElsewhereSection extension={extension} />
    </div>
  )
}

function Switches({ extension: { id, here } }: KnownProps) {
  const { extensions: texts, plugins } = useTexts().browser
  const isBusy = useAtomValue(busyExtensionsProvider).has(id)
  const leave = useDismissEnclosingSheet()
  const whenFree = (change: (id: string, isOn: boolean) => Promise<void>) =>
    isBusy ? undefined : (isOn: boolean) => void change(id, isOn)
  if (!here) return null
  return (
    <>
      <SettingsRow
        title={texts.filterEnabled}
        trailing={
          <GlassSwitch
            value={here.enabled}
            onChanged={whenFree(switchExtension)}
            data-testid="browser-extension-enabled"
          />
        }
      />
      <SettingsRow
        title={texts.privateBrowsing}
        trailing={
          <GlassSwitch
            value={here.isAllowedInPrivateBrowsing}
            onChanged={whenFree(letIntoPrivateBrowsing)}
            data-testid="browser-extension-private"
          />
        }
      />
      {here.enabled && here.surface.optionsPage !== undefined && (
        <SettingsRow
          title={plugins.settings}
          trailing={<Settings aria-hidden size={18} />}
          data-testid="browser-extension-options"
          onTap={() => void leave(() => openOptionsPage(here).then(uncoverWorkspace))}
        />
      )}
    </>
  )
}

/** What the account has and this device hasn't. */
function Arrival({ extension: { here, entry } }: KnownProps) {
  const texts = useTexts().browser.extensions
  const leave = useDismissEnclosingSheet()
  if (here || !entry?.canInstall) return null
  const { issue } = entry
  return (
    <SettingsRow
      title={issue ? texts.retry : texts.get}
      subtitle={issue && issueLabel(issue, texts)}
      trailing={<CloudDownload aria-hidden size={18} />}
      data-testid="browser-extension-get"
      onTap={() => void leave(() => installFromLibrary([entry]))}
    />
  )
}

function Permissions({ extension: { access } }: KnownProps) {
  const texts = useTexts().browser.extensions
  const [isOpen, setIsOpen] = useState(false)
  const items = wordsForAccess(access)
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

function Removal({ extension: { here, entry } }: KnownProps) {
  const texts = useTexts().browser.extensions
  const leave = useDismissEnclosingSheet()
  const bin = <Trash2 aria-hidden size={18} color="var(--danger)" />
  if (!here && !entry?.record.installed) return null
  return (
    <SettingsSection>
      {here && (
        <SettingsRow
          title={texts.removeDevice}
          leading={bin}
          data-testid="browser-extension-remove-device"
          onTap={() => void leave(() => confirmAndUninstallExtension(here))}
        />
      )}
      {entry?.record.installed && (
        <SettingsRow
          title={texts.removeEverywhere}
          leading={bin}
          data-testid="browser-extension-remove-everywhere"
          onTap={() => void leave(() => confirmAndUninstallEverywhere(entry.record))}
        />
      )}
    </SettingsSection>
  )
}
