import { pair } from '../../l10n/l10n.ts'
import styles from './AccessList.module.css'
import type { AccessWords } from './access_words.ts'

/** What an extension may do, or wants to. */
export function AccessList({ items }: { readonly items: readonly AccessWords[] }) {
  return (
    <ul className={styles.list}>
      {items.map(({ text, isMissing, allSites }) => (
        <li key={text} data-missing={isMissing || undefined}>
          {text}
          {allSites !== undefined && (
            <details>
              <summary>{pair('显示全部', 'Show all')}</summary>
              {allSites}
            </details>
          )}
          {isMissing && <small>{pair('此浏览器不支持', 'Not available in this browser')}</small>}
        </li>
      ))}
    </ul>
  )
}
