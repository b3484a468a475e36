import { useContext } from 'react'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { GlassModalScope } from '../overlays/glass_modal_scope.ts'
import { Phrase } from '../pieces/Phrase.tsx'
import styles from './FailedPart.module.css'

interface FailedPartProps {
  readonly error: unknown
  readonly onRetry: () => void
}

/** Stands where something could not be drawn. It needs nothing that may be what failed. */
export function FailedPart({ error, onRetry }: FailedPartProps) {
  const overlay = useContext(GlassModalScope)
  return (
    <div role="alert" className={styles.part} data-testid="failed-part">
      <p>
        <Phrase>{describeErrorForUser(error)}</Phrase>
      </p>
      <div className={styles.buttons}>
        {overlay && (
          <button type="button" data-testid="failed-part-close" onClick={() => overlay.close()}>
            {currentTranslations().app.close}
          </button>
        )}
        <button type="button" data-testid="failed-part-retry" onClick={onRetry}>
          {currentTranslations().app.retry}
        </button>
      </div>
    </div>
  )
}
