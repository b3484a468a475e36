import { pair } from '../../../l10n/l10n.ts'
import { FadeVisibility } from './FadeVisibility.tsx'
import styles from './FadingLoadingStrip.module.css'

/** The thin moving line under a page's header while its content loads. */
export function FadingLoadingStrip({ visible }: { readonly visible: boolean }) {
  return (
    <div className={styles.room}>
      <FadeVisibility visible={visible}>
        <div role="progressbar" aria-label={pair('正在加载', 'Loading')} className={styles.strip} />
      </FadeVisibility>
    </div>
  )
}
