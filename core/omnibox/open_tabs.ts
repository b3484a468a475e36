import { addressToRead } from '../../protocol/pdf_address.ts'
import { currentWindowId } from '../workspace/windows.ts'
import { matchStrength } from './match_strength.ts'
import type { SuggestionSource } from './suggestion_source.ts'

interface OpenTab {
  readonly id: number
  readonly url: string
  readonly title: string | null
}

/** The tab in front is where the text is typed. */
export const openTabs: SuggestionSource = (query, { workspace }) => {
  const db = query.isPrivate ? workspace.private : workspace.ordinary
  const tabs = db.all<OpenTab>(
    `SELECT tab.id, url, title FROM tab
     JOIN navigation_entry ON tab_id = tab.id AND navigation_entry.history_index = tab.history_index
     WHERE tab.id IS NOT (SELECT active_tab_id FROM browser_window WHERE id = ?) 
       AND (url LIKE 'http%' OR url LIKE 'vexlan://pdf-viewer/%')`,
    currentWindowId(workspace) ?? 0,
  )
  return tabs.flatMap(({ id, url: shown, title }) => {
    const url = addressToRead(shown)
    const strength = matchStrength(query, { url, title: title ?? '', habit: 1 })
    if (strength === undefined) return []
    const tabId = String(id)
    return [{ id: tabId, kind: 'navigate', target: url, title: title ?? '', strength, metadata: { tabId } }]
  })
}
