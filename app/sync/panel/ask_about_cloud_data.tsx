import { Cloud, Trash2 } from 'lucide-react'
import { formatDownloadSize } from '../../browser/downloads/download_sizes.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { currentTranslations, pair, useTexts } from '../../l10n/l10n.ts'
import styles from './ask_about_cloud_data.module.css'
import type { SyncDomain } from './sync_domains.ts'

interface Question extends Pick<SyncDomain, 'name'> {
  readonly bytes: number
  /** It is off already: only its data is left. */
  readonly clearsOnly: boolean
}

/** True to clear what the cloud has of a category, false to leave it there; nothing when the person thinks again. */
export function askAboutCloudData(question: Question): Promise<boolean | undefined> {
  return showGlassSheet<boolean>(() => {
    const { domains } = currentTranslations().browser.cloudSync
    const name = domains[question.name]
    return {
      title: question.clearsOnly ? domains.clearTitle({ name }) : domains.disableTitle({ name }),
      children: <CloudDataSheet {...question} />,
    }
  })
}

function CloudDataSheet({ bytes, clearsOnly }: Question) {
  const texts = useTexts().browser.cloudSync.domains
  const dismiss = useDismissEnclosingSheet()
  const Icon = clearsOnly ? Trash2 : Cloud
  const size = formatDownloadSize(bytes)
  return (
    <div className={styles.sheet}>
      <span className={styles.icon}>
        <Icon aria-hidden size={22} />
      </span>
      <p>
        {texts.disableDetail}{' '}
        {pair(
          '清理后，其他设备上的这一分项也会停用，重新开启后恢复。',
          'Clearing it turns this category off on your other devices as well, until you turn it on again.',
        )}
      </p>
      {!clearsOnly && (
        <GlassActionButton
          label={texts.keepCloudData}
          width="100%"
          height={50}
          data-testid="cloud-sync-domain-keep"
          onPressed={() => void dismiss(false)}
        />
      )}
      <GlassActionButton
        label={bytes > 0 && !clearsOnly ? texts.clearCloudDataWithSize({ size }) : texts.clearCloudData}
        width="100%"
        height={50}
        background="var(--danger)"
        className={styles.clear ?? ''}
        data-testid="cloud-sync-domain-purge"
        onPressed={() => void dismiss(true)}
      />
    </div>
  )
}
