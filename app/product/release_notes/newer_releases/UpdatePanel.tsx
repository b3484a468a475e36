import { ArrowUpRight } from 'lucide-react'
import { useState } from 'react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import styles from './UpdatePanel.module.css'

export interface UpdateActions {
  /** Whether the place opened from which the new version can be had. */
  readonly download: () => Promise<boolean>
  /** Announces this version no more. */
  readonly suppress: () => Promise<void>
}

interface UpdatePanelProps extends UpdateActions {
  readonly close: () => void
}

/** What can be done about a new version. What fails leaves the panel there, to be tried again. */
export function UpdatePanel({ download, suppress, close }: UpdatePanelProps) {
  const texts = useTexts().releaseNotes
  const [state, setState] = useState<'idle' | 'busy' | 'failed'>('idle')
  const isBusy = state === 'busy'
  const run = async (action: () => Promise<unknown>) => {
    setState('busy')
    try {
      if ((await action()) === false) throw new Error('Update destination did not open')
      close()
      setState('idle')
    } catch (error) {
      logWarning('release_update_action_failed', { scope: 'ReleaseNotes', error })
      setState('failed')
    }
  }
  return (
    <footer className={styles.panel}>
      {state === 'failed' && (
        <p role="alert" className={styles.failure}>
          {texts.actionFailed}
        </p>
      )}
      <GlassActionButton
        width="100%"
        height={52}
        cornerRadius={26}
        background="light-dark(#171717, #e7dccf)"
        contentColour="light-dark(#fff, #171717)"
        onPressed={isBusy ? undefined : () => void run(download)}
        data-testid="release-notes-download"
      >
        <span className={styles.main}>
          {texts.updateOnWebsite}
          <ArrowUpRight aria-hidden size={17} />
        </span>
      </GlassActionButton>
      <div className={styles.others}>
        <PressableBox isDisabled={isBusy} borderRadius={10} onTap={close} data-testid="release-notes-not-now">
          {texts.notNow}
        </PressableBox>
        <span aria-hidden>·</span>
        <PressableBox
          isDisabled={isBusy}
          borderRadius={10}
          onTap={() => void run(suppress)}
          data-testid="release-notes-suppress"
        >
          {texts.suppress}
        </PressableBox>
      </div>
    </footer>
  )
}
