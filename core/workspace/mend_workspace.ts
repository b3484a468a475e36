import { isValueOf } from '../../protocol/wire/wire.ts'
import { PersistentWebViewStateMeta } from '../../protocol/workspace/tabs.ts'
import type { WritableDb } from '../runtime/database.ts'
import { parseJson } from '../runtime/parse_json.ts'

/**
 * What refers to nothing gets something to refer to: a tab whose window is lost, the places a lost tab has been to, a
 * history that stands nowhere. A tab whose addresses are all lost goes. Answers how many rows it has changed or made.
 */
export function mendWorkspace(db: WritableDb): number {
  const changes = steps.map((sql) => db.run(sql).changes)
  return changes.reduce((sum, count) => sum + count, 0) + dropUnreadablePageStates(db)
}

const tabWithout = `tab_id NOT IN (SELECT id FROM tab)`
/** One that was never anywhere stands at no index. */
const isEmptied = (tab: string) =>
  `${tab}.history_index IS NOT NULL AND ${tab}.id NOT IN (SELECT tab_id FROM navigation_entry)`
const steps = [
  // Where tabs lack their window, one without any is what damage has made of it.
  `DELETE FROM browser_window WHERE id NOT IN (SELECT window_id FROM tab)
    AND EXISTS (SELECT 1 FROM tab WHERE window_id NOT IN (SELECT id FROM browser_window))`,
  `INSERT INTO browser_window (id, type, name)
    SELECT DISTINCT window_id, 'normal', '' FROM tab WHERE window_id NOT IN (SELECT id FROM browser_window)`,
  `INSERT INTO browser_window (type, name)
    SELECT 'normal', '' WHERE EXISTS (SELECT 1 FROM navigation_entry WHERE ${tabWithout})
      AND NOT EXISTS (SELECT 1 FROM browser_window WHERE type = 'normal')`,
  `INSERT INTO tab (id, window_id, position, created_at_ms, last_active_at_ms)
    SELECT tab_id, (SELECT id FROM browser_window WHERE type = 'normal' ORDER BY focus_order DESC LIMIT 1),
      1000000 + tab_id, min(visited_at_ms), max(visited_at_ms)
    FROM navigation_entry WHERE ${tabWithout} GROUP BY tab_id`,
  `DELETE FROM tab_thumbnail WHERE ${tabWithout}`,
  `DELETE FROM tab_page_state WHERE ${tabWithout}`,
  `DELETE FROM tab_session WHERE ${tabWithout}`,
  'DELETE FROM tab_answer WHERE entry_id NOT IN (SELECT id FROM navigation_entry)',
  // By way of negative numbers: none may be there twice, not even for a moment.
  `UPDATE navigation_entry SET history_index = -1 - place.at FROM (
      SELECT id AS entry, row_number() OVER (PARTITION BY tab_id ORDER BY history_index) - 1 AS at
      FROM navigation_entry WHERE tab_id IN (
        SELECT tab_id FROM navigation_entry GROUP BY tab_id
        HAVING min(history_index) <> 0 OR max(history_index) >= count(*)
      )
    ) AS place
    WHERE id = place.entry AND history_index <> place.at`,
  'UPDATE navigation_entry SET history_index = -1 - history_index WHERE history_index < 0',
  // No window stays empty: its last tab becomes a start page.
  `DELETE FROM tab WHERE id IN (SELECT tab.id FROM tab JOIN tab AS other USING (window_id)
    WHERE ${isEmptied('tab')} AND (other.id > tab.id OR NOT (${isEmptied('other')})))`,
  `UPDATE tab SET history_index = (SELECT max(history_index) FROM navigation_entry WHERE tab_id = tab.id)
    WHERE NOT EXISTS (
      SELECT 1 FROM navigation_entry AS shown WHERE tab_id = tab.id AND shown.history_index = tab.history_index
    ) AND (history_index IS NOT NULL OR EXISTS (SELECT 1 FROM navigation_entry WHERE tab_id = tab.id))`,
  `UPDATE browser_window SET active_tab_id = NULL WHERE active_tab_id IS NOT NULL
    AND NOT EXISTS (SELECT 1 FROM tab WHERE tab.id = active_tab_id AND window_id = browser_window.id)`,
]

/** The page of such a tab is loaded as it is for everybody. */
function dropUnreadablePageStates(db: WritableDb): number {
  const tabs = db.all<{ id: number; meta: string }>(
    'SELECT id, page_state_meta AS meta FROM tab WHERE page_state_meta IS NOT NULL',
  )
  const unreadable = tabs.filter(({ meta }) => !isValueOf(PersistentWebViewStateMeta, parseJson(meta)))
  for (const { id } of unreadable) {
    db.run('UPDATE tab SET page_state_meta = NULL WHERE id = ?', id)
    db.run('DELETE FROM tab_page_state WHERE tab_id = ?', id)
  }
  return unreadable.length
}
