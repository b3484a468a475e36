import { useTexts } from '../../l10n/l10n.ts'
import styles from './AdaptationBadge.module.css'
import { isAdaptationShown, statusOf, type WebpageAdaptationEntry } from './workbench/adaptation_entry.ts'
import { statusLine } from './workbench/status_line.ts'

/** In the menu: the saved version, or that there is something to see. */
export function AdaptationBadge({ entry }: { readonly entry: WebpageAdaptationEntry }) {
  const texts = useTexts()
  const status = statusOf(entry)
  if (status === 'idle') return null
  if (status === 'applied')
    return (
      <span className={styles.version} data-is-on={isAdaptationShown(entry)}>
        v{String(entry.siteState?.publishedVersion)}
      </span>
    )
  return <span role="img" aria-label={statusLine(entry, texts)} className={styles.dot} data-status={status} />
}
