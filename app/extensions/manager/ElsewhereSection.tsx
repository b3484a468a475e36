import { ArrowUpRight, Search } from 'lucide-react'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { SettingsSection } from '../../design/lists/SettingsSection.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { extensionStores, offeredStores, storePageUrl, storeSearchUrl } from '../stores/extension_stores.ts'
import { useDeviceNames } from './device_names.ts'
import type { KnownExtension } from './known_extension.ts'
import { openStoreAddress } from './open_store.ts'

/** Where else an extension is: in its store, in others, and on other devices. */
export function ElsewhereSection({ extension }: { readonly extension: KnownExtension }) {
  const texts = useTexts().browser.extensions
  const nameOf = useDeviceNames()
  const leave = useDismissEnclosingSheet()
  const { name, source, here, entry } = extension
  const canBeHere = here !== undefined || entry?.canInstall === true
  const devices = (entry?.deviceIds ?? []).map(nameOf).filter((device) => device !== '')
  if (canBeHere && !source && devices.length === 0) return null
  return (
    <SettingsSection>
      {canBeHere && source && (
        <SettingsRow
          title={texts.openStorePage}
          leading={<ArrowUpRight aria-hidden size={18} />}
          onTap={() => void leave(() => openStoreAddress(storePageUrl(source)))}
        />
      )}
      {!canBeHere &&
        offeredStores.map((store) => (
          <SettingsRow
            key={store}
            title={texts.searchStore({ store: extensionStores[store].displayName })}
            leading={<Search aria-hidden size={18} />}
            data-testid={`browser-extension-search-${store}`}
            onTap={() => void leave(() => openStoreAddress(storeSearchUrl(store, name)))}
          />
        ))}
      {devices.length > 0 && (
        <SettingsRow
          title={texts.installedOn}
          subtitle={devices.join(' · ')}
          data-testid="browser-extension-other-devices"
        />
      )}
    </SettingsSection>
  )
}
