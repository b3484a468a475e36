import { useAtomValue } from 'jotai'
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import type { SyncStorageUsage } from '../../../protocol/sync.ts'
import { describeAccountError } from '../../account/account_errors.ts'
import { SliverReveal } from '../../design/motion/components/SliverReveal.tsx'
import { SegmentedUsageBar } from '../../design/pieces/SegmentedUsageBar.tsx'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { formatByteSize } from '../../l10n/byte_size.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { cloudContentProvider } from '../sync_sources.ts'
import styles from './CloudStorageCard.module.css'
import { storageGroups } from './storage_groups.ts'

/** How full the account's room is; a tap says with what. */
export function CloudStorageCard({ usedBytes, limitBytes }: SyncStorageUsage) {
  const texts = useTexts()
  const [isExpanded, setExpanded] = useState(false)
  const { phase, value, error } = useAtomValue(cloudContentProvider)
  const used = Number(usedBytes)
  const limit = Number(limitBytes)
  const groups = storageGroups(value?.entries ?? [], used)
  const isKnown = value !== undefined && (used === 0 || groups.some(({ bytes }) => bytes > 0))
  const items = groups.map(({ group, bytes }) => ({ label: texts.storage[group], bytes }))
  const [number, unit] = formatByteSize(used).split(' ')
  const bar = { items: isKnown ? items : [], capacity: limit, compact: true }
  return (
    <div className={styles.card} data-testid="browser-cloud-sync-storage">
      <PressableBox
        className={styles.head}
        borderRadius={12}
        aria-expanded={isExpanded}
        data-testid="browser-cloud-sync-storage-toggle"
        onTap={() => setExpanded(!isExpanded)}
      >
        <span className={styles.title}>
          {texts.browser.cloudSync.storageUsed}
          <ChevronDown aria-hidden size={16} className={styles.chevron} />
        </span>
        <span className={styles.amount}>
          <b>{number}</b> {unit} <span>/ {formatByteSize(limit)}</span>
        </span>
      </PressableBox>
      <SegmentedUsageBar {...bar} />
      <SliverReveal isOpen={isExpanded} durationMs={280}>
        {isKnown && <SegmentedUsageBar {...bar} showBar={false} showLegend />}
        <p className={styles.note}>
          {phase === 'loading' && texts.browser.cloudSync.storageLoading}
          {phase === 'failed' && describeAccountError(error)}
          {phase === 'loaded' && (isKnown ? texts.storage.syncNote : texts.storage.syncPending)}
        </p>
      </SliverReveal>
    </div>
  )
}
