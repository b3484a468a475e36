import { useTexts } from '../../../l10n/l10n.ts'
import styles from './AdaptationDiff.module.css'

interface AdaptationDiffProps {
  readonly text: string | undefined
  readonly version: bigint
}

/** The lines that the draft adds and takes away. */
export function AdaptationDiff({ text = '', version }: AdaptationDiffProps) {
  const { browser, conversation } = useTexts()
  const lines = text.trim() === '' ? [] : text.trim().split('\n')
  return (
    <div className={styles.diff} data-testid="adaptation-diff-viewer">
      <p className={styles.version}>{conversation.adaptationDraftVersion({ version: String(version) })}</p>
      {lines.length === 0 ? (
        <p className={styles.empty}>{browser.adaptationWorkbench.emptyDiff}</p>
      ) : (
        <div className={styles.lines}>
          {lines.map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the lines are all there at once, and none moves
            <div key={index} data-sign={line[0]}>
              {line || ' '}
            </div>
          ))}
        </div>
      )}
    </div>
  )
}
