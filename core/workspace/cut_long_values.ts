import { longest } from '../../protocol/page_lengths.ts'

const { pageState, storedAddress, tabHistory, title } = longest

/**
 * For what was stored before anything that a page tells had a length: one title could fill the database, and every
 * start after it. Of an endless address its site stays, since half of it would lead somewhere else.
 */
export const cutLongValues = `
  UPDATE navigation_entry SET title = substr(title, 1, ${title}) WHERE length(title) > ${title};
  UPDATE navigation_entry SET url = substr(url, 1, instr(substr(url, 9), '/') + 8)
    WHERE length(url) > ${storedAddress};
  DELETE FROM visit WHERE length(url) > ${storedAddress};
  UPDATE visit SET title = substr(title, 1, ${title}) WHERE length(title) > ${title};
  DELETE FROM tab_page_state WHERE length(state) > ${pageState};
  UPDATE tab SET page_state_meta = NULL WHERE id NOT IN (SELECT tab_id FROM tab_page_state);

  DELETE FROM navigation_entry WHERE abs(history_index - (SELECT tab.history_index FROM tab WHERE id = tab_id))
    >= ${tabHistory / 2};
  CREATE TEMP TABLE oldest AS
    SELECT tab_id, min(history_index) AS place FROM navigation_entry GROUP BY tab_id HAVING place > 0;
  -- By way of negative numbers: none may be there twice, not even for a moment.
  UPDATE navigation_entry SET history_index = oldest.place - 1 - history_index
    FROM oldest WHERE navigation_entry.tab_id = oldest.tab_id;
  UPDATE navigation_entry SET history_index = -1 - history_index WHERE history_index < 0;
  UPDATE tab SET history_index = history_index - oldest.place FROM oldest WHERE id = oldest.tab_id;
  DROP TABLE oldest;
`
