import { ChevronRight } from 'lucide-react'
import styles from './SectionChevron.module.css'

/** At the end of a section's header: points down while the section is open. */
export function SectionChevron({ expanded }: { readonly expanded: boolean }) {
  return (
    <ChevronRight aria-hidden size={13.5} className={styles.chevron} data-expanded={expanded || undefined} />
  )
}
