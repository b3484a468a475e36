import { ArrowUpRight, FolderOpen, ShoppingBag } from 'lucide-react'
import { readGivenExtensionPackage } from '../../../protocol/extensions.ts'
import { callCore } from '../../core_bridge/runtime/call_core.ts'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../design/lists/SettingsSection.tsx'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { appLocaleProvider, currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { chooseFile } from '../../platform/choose_file.ts'
import { store } from '../../platform/store.ts'
import { showExtensionError } from '../extension_errors.ts'
import { installReadPackage } from '../installs/install_files.ts'
import {
  type ExtensionStoreName,
  extensionStores,
  offeredStores,
  storeHomeUrl,
} from '../stores/extension_stores.ts'
import styles from './add_extension.module.css'
import { openStoreAddress } from './open_store.ts'

type Choice = ExtensionStoreName | 'file'

/** Asks where the extension comes from, and goes there. */
export async function addExtension(): Promise<void> {
  const choice = await showGlassSheet<Choice>(() => ({
    title: currentTranslations().browser.extensions.addTitle,
    children: <Ways />,
  }))
  if (choice === 'file') await importPackage()
  else if (choice) await openStoreAddress(storeHomeUrl(choice))
}

function Ways() {
  const texts = useTexts().browser.extensions
  const choose = useDismissEnclosingSheet()
  return (
    <div className={styles.ways}>
      <SettingsSection>
        {offeredStores.map((name) => (
          <SettingsRow
            key={name}
            title={extensionStores[name].displayName}
            leading={<ShoppingBag aria-hidden size={20} />}
            trailing={<ArrowUpRight aria-hidden size={16} />}
            data-testid={`browser-extension-store-${name}`}
            onTap={() => void choose(name)}
          />
        ))}
        <SettingsRow
          title={texts.importPackage}
          subtitle=".crx / .zip"
          leading={<FolderOpen aria-hidden size={20} />}
          data-testid="browser-extension-import-package"
          onTap={() => void choose('file')}
        />
      </SettingsSection>
    </div>
  )
}

async function importPackage(): Promise<void> {
  try {
    const file = await chooseFile('.crx,.zip')
    if (!file) return
    const content = new Uint8Array(await file.arrayBuffer())
    await installReadPackage(
      await callCore(readGivenExtensionPackage, { content, language: store.get(appLocaleProvider) }),
    )
  } catch (error) {
    await showExtensionError(error)
  }
}
