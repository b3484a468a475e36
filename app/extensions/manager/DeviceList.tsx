import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { findByWords } from '../../../protocol/find_by_words.ts'
import { GlassSwitch } from '../../design/controls/GlassSwitch.tsx'
import { SelectionChipGroup } from '../../design/controls/SelectionChipGroup.tsx'
import { KeyedAnimatedList } from '../../design/motion/components/KeyedAnimatedList.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { extensionCatalogProvider, extensionLibraryProvider } from '../library/extension_library.ts'
import { libraryEntry } from '../library/library_entries.ts'
import { extensionStores, offeredStores, parseExtensionStoreUrl } from '../stores/extension_stores.ts'
import styles from './DeviceList.module.css'
import { useDeviceNames } from './device_names.ts'
import { showExtensionDetails } from './ExtensionDetails.tsx'
import { ExtensionRow } from './ExtensionRow.tsx'
import { executionStatusOf, extensionIssuesProvider, loadIssues, statusLabel } from './execution_report.ts'
import { busyExtensionsProvider, switchExtension } from './management_actions.ts'
import { StoreTile } from './StoreTile.tsx'

const filters = ['all', 'enabled', 'disabled'] as const
type DeviceFilter = (typeof filters)[number]
const enoughToFilter = 3

interface DeviceListProps {
  readonly installed: readonly InstalledWebExtension[]
  readonly query: string
}

/** The extensions on this device, and where to find more. */
export function DeviceList({ installed, query }: DeviceListProps) {
  const texts = useTexts().browser.extensions
  const wordsOfOrigin = useWordsOfOrigin()
  const [filter, setFilter] = useState<DeviceFilter>('all')
  const ids = installed.map(({ id }) => id).join()
  useEffect(() => {
    for (const id of ids.split(',')) if (id !== '') void loadIssues(id)
  }, [ids])
  const hasFilters =
    filter !== 'all' || installed.length >= enoughToFilter || installed.some(({ enabled }) => !enabled)
  const filtered = installed.filter(({ enabled }) => filter === 'all' || enabled === (filter === 'enabled'))
  const found = findByWords(filtered, query, ({ id, name, description }) => [
    name,
    description,
    ...wordsOfOrigin(id),
  ])
  const labels = { all: texts.filterAll, enabled: texts.filterEnabled, disabled: texts.filterDisabled }
  return (
    <>
      {hasFilters && (
        <SelectionChipGroup<DeviceFilter>
          chips={filters.map((value) => ({
            value,
            label: labels[value],
            key: `browser-extension-filter-${value}`,
          }))}
          selected={filter}
          onSelected={setFilter}
        />
      )}
      <KeyedAnimatedList
        data-testid="device-extensions"
        items={found}
        keyOf={({ id }) => id}
        emptyText={installed.length > 0 ? texts.noResults : texts.empty}
        emptyHeight={140}
      >
        {(extension) => <DeviceCard extension={extension} />}
      </KeyedAnimatedList>
      {offeredStores.length > 0 && query.trim() === '' && (
        <section>
          <h2 className={styles.heading}>{texts.discover}</h2>
          <div className={styles.stores}>
            {offeredStores.map((name) => (
              <StoreTile key={name} store={name} subtitle={texts.browseExtensions} />
            ))}
          </div>
        </section>
      )}
    </>
  )
}

/** Answers the store of an extension, and the other devices that have it. */
function useWordsOfOrigin(): (id: string) => readonly string[] {
  const catalog = useAtomValue(extensionCatalogProvider)
  const library = useAtomValue(extensionLibraryProvider)
  const nameOf = useDeviceNames()
  return (id) => {
    const source = parseExtensionStoreUrl(catalog.find((record) => record.id === id)?.sourceUrl)
    const devices = (library && libraryEntry(library, id)?.deviceIds) ?? []
    return [...(source ? [extensionStores[source.store].displayName] : []), ...devices.map(nameOf)]
  }
}

function DeviceCard({ extension }: { readonly extension: InstalledWebExtension }) {
  const texts = useTexts().browser.extensions
  const { id, name, enabled, version } = extension
  const isBusy = useAtomValue(busyExtensionsProvider).has(id)
  const status = executionStatusOf(useAtomValue(extensionIssuesProvider).get(id) ?? [])
  const label = enabled ? statusLabel(status, texts) : undefined
  return (
    <div className={styles.card}>
      <ExtensionRow
        {...extension}
        extensionId={id}
        subtitle={
          label ?? (enabled ? `v${version} · ${texts.activeStatus}` : `${texts.filterDisabled} · v${version}`)
        }
        tone={label === undefined ? undefined : status === 'failed' ? 'failed' : 'warning'}
        isDimmed={!enabled}
        trailing={
          <GlassSwitch
            value={enabled}
            label={name}
            data-testid={`browser-extension-switch-${id}`}
            onChanged={isBusy ? undefined : (isOn) => void switchExtension(id, isOn)}
          />
        }
        data-testid={`browser-extension-card-${id}`}
        onTap={() => void showExtensionDetails(id)}
      />
    </div>
  )
}
