import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useReducedMotion } from '../../design/motion/motion.ts'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { appLocaleProvider, currentTranslations, pair } from '../../l10n/l10n.ts'
import { PageLoadFailure } from '../tabs/load_failure.ts'
import { loadDeviceSummary } from './device_summary.ts'
import { HangingPaper } from './HangingPaper.tsx'
import styles from './LoadErrorPage.module.css'
import {
  type DeviceDetails,
  describeFailedLoad,
  type LoadErrorContent,
  type Remedies,
  type Remedy,
} from './load_error_content.ts'

interface LoadErrorPageProps {
  readonly error: unknown
  readonly onRetry: () => void
  readonly remedies?: Remedies | undefined
}

/** Stands where a page could not be loaded. */
export function LoadErrorPage({ error, onRetry, remedies }: LoadErrorPageProps) {
  useAtomValue(appLocaleProvider)
  const device = useDeviceDetails()
  const [hasGraphics, setHasGraphics] = useState(true)
  const isPlain = useReducedMotion() || !hasGraphics
  const content = describeFailedLoad(
    error instanceof PageLoadFailure ? error : { message: describeErrorForUser(error) },
    device,
  )
  const remedy = content.remedy && remedies?.[content.remedy]
  return (
    <div className={styles.page} data-testid="browser-load-error">
      {!isPlain && <HangingPaper content={content} onNoGraphics={() => setHasGraphics(false)} />}
      <Words content={content} isHidden={!isPlain} />
      <div className={styles.retry}>
        {content.remedy !== 'backToForm' && (
          <GlassActionButton
            label={currentTranslations().app.retry}
            width="100%"
            data-testid="browser-load-error-retry"
            onPressed={onRetry}
          />
        )}
        {content.remedy && remedy && (
          <GlassActionButton
            label={nameOf(content.remedy)}
            width="100%"
            data-testid="browser-load-error-remedy"
            onPressed={remedy}
          />
        )}
      </div>
    </div>
  )
}

function nameOf(remedy: Remedy): string {
  if (remedy === 'backToForm') return pair('返回表单', 'Back to the Form')
  return remedy === 'forgetCookies'
    ? pair('删除此网站的 Cookie 并重试', "Delete This Site's Cookies and Retry")
    : pair('登录网络', 'Sign In to the Network')
}

/** All that the paper says, for who can't see it or wants no movement. */
function Words({ content, isHidden }: { readonly content: LoadErrorContent; readonly isHidden: boolean }) {
  return (
    <div role="alert" className={isHidden ? `${styles.words} ${styles.hidden}` : styles.words}>
      <h1>{content.title}</h1>
      <p>{content.message}</p>
      <ul>
        {content.hints.map((hint) => (
          <li key={hint}>{hint}</li>
        ))}
      </ul>
      <div className={styles.details}>
        {content.details.map((line) => (
          <p key={line}>{line}</p>
        ))}
      </div>
    </div>
  )
}

function useDeviceDetails(): DeviceDetails | undefined {
  const [details, setDetails] = useState<DeviceDetails>()
  useEffect(() => {
    let isWanted = true
    void loadDeviceSummary().then((summary) => isWanted && setDetails(summary))
    return () => {
      isWanted = false
    }
  }, [])
  return details
}
