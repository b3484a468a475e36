import { useAtomValue } from 'jotai'
import { useLayoutEffect } from 'react'
import { pageAreaProvider, setSidePanelWidth } from '../../../browser/chrome/page_area.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { AdaptationContent } from './AdaptationContent.tsx'
import { AdaptationHeader } from './AdaptationHeader.tsx'
import styles from './AdaptationPanel.module.css'
import { adaptationWorkbenchProvider, currentAdaptationProvider } from './workbench.ts'

const width = 400

/** On a desktop the workbench stands beside the page. */
export function AdaptationPanel() {
  const entry = useAtomValue(currentAdaptationProvider)
  const isOpen = useAtomValue(adaptationWorkbenchProvider).expansion > 0 && entry !== undefined
  const { top } = useAtomValue(pageAreaProvider)
  const { adaptWebpage } = useTexts().browser.pageMenu.actions
  useLayoutEffect(() => {
    if (!isOpen) return
    setSidePanelWidth(width)
    return () => setSidePanelWidth(0)
  }, [isOpen])
  if (!isOpen) return null
  return (
    <section
      className={styles.panel}
      style={{ top, width }}
      aria-label={adaptWebpage}
      data-testid="webpage-adaptation-desktop-panel"
    >
      <AdaptationHeader entry={entry} />
      <AdaptationContent key={`${entry.key.tabId} ${entry.key.siteHost}`} entry={entry} />
    </section>
  )
}
