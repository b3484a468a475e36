import { useAtomValue } from 'jotai'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { workspaceDestinationProvider } from '../scene/scene_state.ts'
import styles from './TitleBar.module.css'
import { titleBarColourProvider } from './title_bar.ts'

/** What is seen below the window's own controls on a phone. On a desktop the tabs stand there. */
export function TitleBar() {
  const colour = useAtomValue(titleBarColourProvider)
  const isOverPage = useAtomValue(workspaceDestinationProvider) === 'fullscreen'
  const isDesktop = useAtomValue(desktopLayoutProvider)
  return isOverPage && !isDesktop && <div className={styles.bar} style={{ background: colour }} />
}
