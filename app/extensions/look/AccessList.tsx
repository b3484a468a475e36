import { pair } from '../../l10n/l10n.ts'
import styles from './AccessList.module.css'
import type { AccessWords } from './access_words.ts'

/** What an extension may do, or wants to. */
export function AccessList({ items }: { readonly items: readonly AccessWords[] }) {
  return (
    <ul className={styles.list}>
      {items.map(({ text, isMissing }) => (
        <li key={text} data-missing={isMissing || undefined}>
          {text}
          {isMissing && <small>{pair('此浏览器不支持', 'Not available in this browser')}</small>}
        </li>
      ))}
    </ul>
  )
}
