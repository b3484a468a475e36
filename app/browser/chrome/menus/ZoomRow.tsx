import { type MouseEvent, useReducer } from 'react'
import { useTexts } from '../../../l10n/l10n.ts'
import { changePageZoom } from '../../pages/lifecycle/page_settings.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import styles from './ZoomRow.module.css'

/** How large the page is shown. The menu stays open, so that one step can follow another. */
export function ZoomRow({ tabId }: { readonly tabId: string }) {
  const texts = useTexts().browser.desktopChrome.controlCenter
  const [, refresh] = useReducer((count: number) => count + 1, 0)
  const percent = Math.round((findTab(tabId)?.page?.getSettings().pageZoom ?? 1) * 100)
  const change = (to: Parameters<typeof changePageZoom>[1]) => async (event: MouseEvent) => {
    event.stopPropagation()
    const page = findTab(tabId)?.page
    if (page) await changePageZoom(page, to)
    refresh()
  }
  const buttons = [
    { key: 'out', label: texts.zoomOut, text: '−', run: change('smaller') },
    { key: 'reset', label: texts.resetZoom, text: `${percent}%`, run: change('reset') },
    { key: 'in', label: texts.zoomIn, text: '+', run: change('larger') },
  ]
  return (
    <span className={styles.row}>
      {buttons.map(({ key, label, text, run }) => (
        <button
          key={key}
          type="button"
          tabIndex={-1}
          aria-label={label}
          data-testid={`browser-page-zoom-${key}-action`}
          onClick={run}
        >
          {text}
        </button>
      ))}
    </span>
  )
}
