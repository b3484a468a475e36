import type { AnswerQuestions, KeptAnswer } from '../../protocol/kept_answers.ts'
import { rowId } from './rows.ts'
import type { WorkspaceStores } from './stores.ts'

/** In bytes, for all steps of one tab. The latest stay. */
const mostOfTab = 5_000_000

const idOfEntry = 'SELECT id FROM navigation_entry WHERE tab_id = ?1 AND history_index = ?2'

/** Pages that have answered to forms. They go with their step of the tab. */
export class KeptAnswers implements AnswerQuestions {
  readonly #stores: WorkspaceStores

  constructor(stores: WorkspaceStores) {
    this.#stores = stores
  }

  read({ tabId, place }: Parameters<AnswerQuestions['read']>[0]): KeptAnswer | undefined {
    const id = rowId(tabId)
    const sql = `SELECT answer FROM tab_answer WHERE entry_id = (${idOfEntry})`
    const row = this.#stores.of(id).get<{ answer: string }>(sql, id, place)
    return row && (JSON.parse(row.answer) as KeptAnswer)
  }

  store({ tabId, place, answer }: Parameters<AnswerQuestions['store']>[0]): void {
    const id = rowId(tabId)
    const db = this.#stores.of(id)
    if (!answer) return void db.run(`DELETE FROM tab_answer WHERE entry_id = (${idOfEntry})`, id, place)
    db.transaction(() => {
      // The step may have gone meanwhile.
      db.run(
        `INSERT INTO tab_answer (entry_id, answer, stored_at_ms) SELECT id, ?3, ?4 FROM (${idOfEntry}) WHERE true
          ON CONFLICT DO UPDATE SET answer = ?3, stored_at_ms = ?4`,
        id,
        place,
        JSON.stringify(answer),
        Date.now(),
      )
      db.run(
        `DELETE FROM tab_answer WHERE entry_id IN (SELECT entry_id FROM (
          SELECT entry_id, sum(octet_length(answer)) OVER (ORDER BY stored_at_ms DESC, entry_id DESC) AS bytes
          FROM tab_answer JOIN navigation_entry ON id = entry_id WHERE tab_id = ?1
        ) WHERE bytes > ?2)`,
        id,
        mostOfTab,
      )
    })
  }

  forgetSince(timeMs: number): void {
    this.#stores.ordinary.run('DELETE FROM tab_answer WHERE stored_at_ms >= ?', timeMs)
  }

  /** Of pages that the history doesn't know any more, only what a tab shows stays. */
  forgetUnneeded(): void {
    this.#stores.ordinary.run(
      `DELETE FROM tab_answer WHERE entry_id IN (
        SELECT entry.id FROM navigation_entry AS entry JOIN tab ON tab.id = tab_id
        WHERE entry.history_index IS NOT tab.history_index AND url NOT IN (SELECT url FROM visit)
      )`,
    )
  }
}
