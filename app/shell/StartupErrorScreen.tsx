import { RefreshCw, Trash2, TriangleAlert } from 'lucide-react'
import { useRef, useState } from 'react'
import { useTexts } from '../l10n/l10n.ts'
import { logError } from '../telemetry/app_logger.ts'
import { logErrorText } from '../telemetry/log_error_text.ts'
import styles from './StartupErrorScreen.module.css'

interface Props {
  readonly message: string
  readonly onRetry: () => void
  readonly onClearData: () => Promise<void>
}

/** Shown when the browser could not start. It needs nothing that may be what failed. */
export function StartupErrorScreen({ message, onRetry, onClearData }: Props) {
  const texts = useTexts().app
  const [isClearing, setIsClearing] = useState(false)
  const [clearFailure, setClearFailure] = useState<string>()
  const dialog = useRef<HTMLDialogElement>(null)

  async function clearData() {
    dialog.current?.close()
    setIsClearing(true)
    setClearFailure(undefined)
    try {
      await onClearData()
    } catch (error) {
      logError('while clearing local startup data', error, 'BrowserStartup')
      setClearFailure(texts.clearDataFailed({ error: logErrorText(error) }))
    } finally {
      setIsClearing(false)
    }
  }

  return (
    <main className={styles.screen}>
      <TriangleAlert size={36} className={styles.danger} aria-hidden />
      <p role="alert">{clearFailure ?? message}</p>
      <button type="button" data-testid="retry-app-startup" disabled={isClearing} onClick={onRetry}>
        <RefreshCw size={18} aria-hidden /> {texts.retry}
      </button>
      <button
        type="button"
        data-testid="clear-local-data"
        className={styles.danger}
        disabled={isClearing}
        onClick={() => dialog.current?.showModal()}
      >
        <Trash2 size={18} aria-hidden /> {texts.clearData}
      </button>
      {isClearing && <progress className={styles.progress} aria-label={texts.clearData} />}
      <dialog ref={dialog} className={styles.dialog} aria-labelledby="clear-data-title">
        <h2 id="clear-data-title">{texts.clearDataConfirmTitle}</h2>
        <p>{texts.clearDataConfirmMessage}</p>
        <form method="dialog">
          <button type="submit">{texts.cancel}</button>
          <button
            type="button"
            data-testid="confirm-clear-local-data"
            className={styles.danger}
            onClick={() => void clearData()}
          >
            {texts.clearData}
          </button>
        </form>
      </dialog>
    </main>
  )
}
