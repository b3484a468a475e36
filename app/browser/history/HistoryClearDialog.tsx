import { useAtomValue } from 'jotai'
import { type ComponentProps, lazy, Suspense, useState } from 'react'
import type { HistoryClearRange } from '../../../protocol/history.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { CheckRow } from '../../design/controls/CheckRow.tsx'
import { GlassSwitch } from '../../design/controls/GlassSwitch.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { isSyncActiveProvider } from '../../sync/service/sync_status.ts'
import styles from './HistoryClearDialog.module.css'

export interface HistoryClearRequest {
  readonly range: HistoryClearRange
  readonly closeAllTabs: boolean
  readonly clearSites: boolean
}

const SyncedHistoryNote = lazy(async () => ({
  default: (await import('../../sync/SyncedHistoryNote.tsx')).SyncedHistoryNote,
}))

/** The content of the sheet that clears the history. */
export function HistoryClearDialog() {
  const texts = useTexts().settings.browserData
  const isSyncActive = useAtomValue(isSyncActiveProvider)
  const dismiss = useDismissEnclosingSheet()
  const [range, setRange] = useState<HistoryClearRange>('all')
  const [closeAllTabs, setCloseAllTabs] = useState(false)
  const [clearSites, setClearSites] = useState(false)
  const ranges = [
    ['last_hour', texts.lastHour],
    ['last_day', texts.lastDay],
    ['last_week', texts.lastWeek],
    ['all', texts.allHistory],
  ] as const
  return (
    <div className={styles.dialog}>
      <h3>{texts.timeRange}</h3>
      <div className={styles.group}>
        {ranges.map(([value, label]) => (
          <CheckRow
            key={value}
            label={label}
            selected={value === range}
            onTap={() => setRange(value)}
            data-testid={value}
          />
        ))}
      </div>
      <h3>{texts.extraOptions}</h3>
      <div className={styles.group}>
        <Option
          label={texts.closeAllTabs}
          value={closeAllTabs}
          onChanged={setCloseAllTabs}
          data-testid="browser-clear-data-close-tabs"
        />
        <Option
          label={pair('Cookie 与网站登录状态', 'Cookies and Website Sign-Ins')}
          value={clearSites}
          onChanged={setClearSites}
          data-testid="browser-clear-data-sites"
        />
      </div>
      <Suspense>{isSyncActive && <SyncedHistoryNote className={styles.note} />}</Suspense>
      <GlassActionButton
        label={texts.clearHistoryTitle}
        width="100%"
        height={52}
        cornerRadius={26}
        background="var(--danger)"
        data-testid="browser-clear-data-confirm"
        onPressed={() => void dismiss({ range, closeAllTabs, clearSites } satisfies HistoryClearRequest)}
      />
    </div>
  )
}

function Option(props: ComponentProps<typeof GlassSwitch> & { readonly label: string }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is the control
    <label className={styles.option}>
      {props.label}
      <GlassSwitch {...props} />
    </label>
  )
}
