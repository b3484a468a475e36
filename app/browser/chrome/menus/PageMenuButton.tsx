import { atom, useAtomValue } from 'jotai'
import { PanelTop, TriangleAlert } from 'lucide-react'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { useRecentEventHighlight } from '../../../design/pieces/use_recent_event_highlight.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { desktopLayoutProvider } from '../../../webview/user_agent/user_agent.ts'
import { isUnverified } from '../../tabs/tab_security.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import styles from './PageMenuButton.module.css'
import { pageMenuProvider } from './page_menu.ts'
import { pageMenuMarkProvider } from './page_menu_marks.ts'
import { pageMenuNewsProvider } from './page_menu_news.ts'

const isUnverifiedProvider = atom((get) => isUnverified(get, get(activeTabIdProvider) ?? ''))

/** Stands at the left end of the address, and warns there. */
export function PageMenuButton() {
  const { pageMenu, insecureContext } = useTexts().browser.pageMenu.popup
  const isInsecure = useAtomValue(isUnverifiedProvider)
  const label = isInsecure ? `${insecureContext} · ${pageMenu}` : pageMenu
  const Icon = isInsecure ? TriangleAlert : PanelTop
  const isDesktop = useAtomValue(desktopLayoutProvider)
  const hasNews = useRecentEventHighlight(useAtomValue(pageMenuNewsProvider))
  const mark = useAtomValue(pageMenuMarkProvider)
  return (
    <GlassMenuButton
      contentProvider={pageMenuProvider}
      buttonAnchor={isDesktop ? 'bottomLeft' : 'topLeft'}
      triggerBuilder={(open) => (
        <button
          type="button"
          className={styles.button}
          aria-label={label}
          title={label}
          data-testid="browser-page-menu-button"
          data-has-news={hasNews || undefined}
          data-insecure={isInsecure || undefined}
          onClick={(event) => {
            event.stopPropagation()
            open()
          }}
        >
          <Icon size={isDesktop ? 16 : 18} aria-hidden />
          {mark && (
            <span
              aria-hidden
              className={styles.mark}
              data-mark={mark}
              data-testid="browser-page-menu-adaptation-dot"
            />
          )}
        </button>
      )}
    />
  )
}
