import { useAtomValue } from 'jotai'
import { CountBadge } from '../../../design/pieces/CountBadge.tsx'
import styles from './MainMenuCount.module.css'
import { mainMenuCountProvider } from './main_menu.ts'

/** At the upper right of the menu's button. */
export function MainMenuCount() {
  return (
    <span className={styles.count}>
      <CountBadge count={useAtomValue(mainMenuCountProvider)} />
    </span>
  )
}
