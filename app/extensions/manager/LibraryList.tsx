import { useAtomValue } from 'jotai'
import { ChevronDown, type LucideIcon, Monitor, Smartphone } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { findByWords } from '../../../protocol/find_by_words.ts'
import { ListMessage } from '../../browser/saved_page/list_states.tsx'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { SelectionChipGroup } from '../../design/controls/SelectionChipGroup.tsx'
import { SliverReveal } from '../../design/motion/components/SliverReveal.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { type SyncDevice, syncDevicesProvider } from '../../sync/devices/sync_devices.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import {
  type ExtensionLibrary,
  type LibraryEntry,
  type LibraryFilter,
  libraryEntries,
  librarySections,
  passesFilter,
} from '../library/library_entries.ts'
import { comingFromLibraryProvider, installFromLibrary } from '../library/restore_extensions.ts'
import { extensionStores } from '../stores/extension_stores.ts'
import { useDeviceNames } from './device_names.ts'
import { showExtensionDetails } from './ExtensionDetails.tsx'
import { ExtensionRow } from './ExtensionRow.tsx'
import styles from './LibraryList.module.css'
import { issueLabel } from './restore_issues.ts'

const filters: readonly LibraryFilter[] = ['all', 'missing', 'history']

interface LibraryListProps {
  readonly library: ExtensionLibrary
  readonly query: string
}

/** The extensions of the account, by what can be done with them here. */
export function LibraryList({ library, query }: LibraryListProps) {
  const texts = useTexts().browser.extensions
  const nameOf = useDeviceNames()
  const devices = useAtomValue(syncDevicesProvider).value ?? []
  const [filter, setFilter] = useState<LibraryFilter>('all')
  const [showsOthers, setShowsOthers] = useState(false)
  const entries = libraryEntries(library)
  const filtered = entries.filter((entry) => passesFilter(entry, filter))
  const found = findByWords(filtered, query, ({ source, record, about, deviceIds }) => {
    const store = source && extensionStores[source.store].displayName
    return [record.name, about?.description ?? '', store ?? '', ...deviceIds.map(nameOf)]
  })
  const { pending, onDevices, available, installed, others } = librarySections(found)
  const labels = { all: texts.filterAll, missing: texts.missingFilter, history: texts.historyFilter }
  // A search that has found something there must show it.
  const areOthersFixed = query.trim() !== '' || filter === 'history'
  return (
    <div className={styles.library}>
      <SelectionChipGroup<LibraryFilter>
        chips={filters.map((value) => ({
          value,
          label: labels[value],
          key: `browser-extension-library-filter-${value}`,
        }))}
        selected={filter}
        onSelected={setFilter}
      />
      <Section
        name="pending-extensions"
        title={texts.pendingSection}
        entries={pending}
        action={
          <GlassActionButton
            label={texts.retryAll}
            height={34}
            onPressed={() => void installFromLibrary(pending)}
          />
        }
      />
      {onDevices.size > 0 && <h2>{texts.devicesSection}</h2>}
      {[...onDevices].map(([id, list]) => (
        <Foldable
          key={id}
          icon={isComputer(devices.find((device) => device.device_id === id)) ? Monitor : Smartphone}
          name={`${id}-extension-group`}
          title={nameOf(id)}
          count={list.length}
          entries={list}
        />
      ))}
      <Section name="available-extensions" title={texts.librarySection} entries={available} />
      <Section name="installed-extensions" title={texts.installedLabel} entries={installed} />
      {others.length > 0 && (
        <section data-testid="other-extensions">
          <FoldHeader
            title={texts.otherLibraryExtensions({ count: others.length })}
            isOpen={showsOthers || areOthersFixed}
            onToggle={areOthersFixed ? undefined : () => setShowsOthers(!showsOthers)}
          />
          <SliverReveal isOpen={showsOthers || areOthersFixed}>
            <Rows entries={others} />
          </SliverReveal>
        </section>
      )}
      {found.length === 0 && (
        <ListMessage
          text={entries.length > 0 ? texts.noResults : texts.cloudEmpty}
          data-testid="empty-extension-results"
        />
      )}
    </div>
  )
}

interface SectionProps {
  readonly name: string
  readonly title: string
  readonly entries: readonly LibraryEntry[]
  readonly action?: ReactNode
}

function Section({ name, title, entries, action }: SectionProps) {
  if (entries.length === 0) return undefined
  return (
    <section data-testid={name}>
      <header className={styles.head}>
        <h2>{title}</h2>
        {action}
      </header>
      <Rows entries={entries} />
    </section>
  )
}

function isComputer(device: SyncDevice | undefined): boolean {
  return ['macos', 'linux', 'windows'].includes(device?.platform.toLowerCase() ?? '')
}

interface FoldableProps extends SectionProps {
  readonly icon: LucideIcon
  readonly count: number
}

function Foldable({ icon, name, title, entries, count }: FoldableProps) {
  const [isOpen, setOpen] = useState(true)
  return (
    <section data-testid={name}>
      <FoldHeader
        icon={icon}
        title={`${title} · ${count}`}
        isOpen={isOpen}
        onToggle={() => setOpen(!isOpen)}
      />
      <SliverReveal isOpen={isOpen}>
        <Rows entries={entries} />
      </SliverReveal>
    </section>
  )
}

interface FoldHeaderProps {
  readonly icon?: LucideIcon
  readonly title: string
  readonly isOpen: boolean
  readonly onToggle: (() => void) | undefined
}

function FoldHeader({ icon: Icon, title, isOpen, onToggle }: FoldHeaderProps) {
  return (
    <PressableBox className={styles.fold} borderRadius={12} aria-expanded={isOpen} onTap={onToggle}>
      {Icon && <Icon aria-hidden size={18} />}
      <span>{title}</span>
      {onToggle && <ChevronDown aria-hidden size={16} />}
    </PressableBox>
  )
}

function Rows({ entries }: Pick<SectionProps, 'entries'>) {
  return (
    <div className={styles.rows}>
      {entries.map((entry) => (
        <LibraryRow key={entry.record.id} entry={entry} />
      ))}
    </div>
  )
}

function LibraryRow({ entry }: { readonly entry: LibraryEntry }) {
  const texts = useTexts().browser.extensions
  const here = useAtomValue(installedExtensionsProvider)?.find(({ id }) => id === entry.record.id)
  const isComing = useAtomValue(comingFromLibraryProvider).has(entry.record.id)
  const { record, source, canInstall, wasRemoved } = entry
  const issue = here || !canInstall || isComing ? undefined : entry.issue
  const origin = source ? extensionStores[source.store].displayName : texts.localPackageSource
  const foreign = source ? texts.firefoxOnly : texts.localPackageOnly
  return (
    <ExtensionRow
      id={record.id}
      name={record.name}
      icon={here?.icon ?? new Uint8Array()}
      {...(!here && { extensionId: record.id })}
      subtitle={
        (isComing && texts.downloadingCompact) ||
        (issue ? issueLabel(issue, texts) : here || canInstall ? origin : foreign)
      }
      tone={issue && 'warning'}
      trailing={
        here ? (
          <span className={styles.installed}>{texts.installedLabel}</span>
        ) : (
          canInstall && (
            <GlassActionButton
              label={entry.issue ? texts.retry : wasRemoved ? texts.reinstall : texts.get}
              height={34}
              data-testid={`library-get-${record.id}`}
              onPressed={isComing ? undefined : () => void installFromLibrary([entry])}
            />
          )
        )
      }
      data-testid={`library-extension-${record.id}`}
      onTap={() => void showExtensionDetails(record.id)}
    />
  )
}
