import { Archive } from 'lucide-react'
import type { CSSProperties } from 'react'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { splitByteSize } from '../../l10n/byte_size.ts'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { showSettingsMessage } from '../settings_message.ts'
import { totalBytes } from '../storage/storage_repository.ts'
import { useStorage } from '../storage/use_storage.ts'
import styles from './cards.module.css'

/** How much is stored; a tap offers to clear what isn't needed. */
export function StorageCard() {
  const texts = useTexts()
  const { usage, isBusy, isClearing, clearCache } = useStorage({
    confirmLabel: () => currentTranslations().settings.dashboard.clean,
    onFailure: (error) => showSettingsMessage(describeErrorForUser(error), { isError: true }),
  })
  const known = usage?.outcome === 'success' ? usage.value : undefined
  const total = known && totalBytes(known)
  const clearable = known?.clearableBytes
  const size = total === undefined ? undefined : roundSize(total)
  const share = total && clearable ? clearable / total : 0
  return (
    <PressableBox
      className={styles.card}
      borderRadius={20}
      onTap={isBusy ? undefined : () => void clearCache()}
      data-testid="settings-dashboard-storage-card"
    >
      <span className={styles.caption}>
        <Archive aria-hidden size={17} />
        {texts.settings.dashboard.usedSpace}
      </span>
      <span className={styles.figure}>
        {size ? size.number : usage ? '—' : '…'}
        {size && <small>{size.unit}</small>}
      </span>
      <span aria-hidden className={styles.bar} style={{ '--share': share } as CSSProperties} />
      <span className={styles.footnote}>
        {isClearing
          ? texts.storage.clearing
          : clearable === undefined
            ? texts.settings.dashboard.tapToClean
            : texts.settings.dashboard.clearable({ size: sizeText(clearable) })}
      </span>
    </PressableBox>
  )
}

/** Large figures have no room for fractions. */
function roundSize(bytes: number) {
  const { value, unit } = splitByteSize(bytes)
  return { number: value.toFixed(), unit }
}

function sizeText(bytes: number): string {
  const { number, unit } = roundSize(bytes)
  return `${number} ${unit}`
}
