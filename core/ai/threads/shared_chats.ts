import { ConversationTarget } from '../../../protocol/agent_threads.ts'
import type { Core } from '../../runtime/core.ts'
import type { ReadableDb, WritableDb } from '../../runtime/database.ts'
import { notingAgain } from '../../sync/shared_data.ts'
import { rowAccess, SharedRows } from '../../sync/shared_rows.ts'
import { listAgain, sendTurnsAnew } from './catalog.ts'
import { doubtImages, fetchImagesAgain } from './shared_images.ts'
import { sharedThreads, threadFields } from './tables.ts'
import { targetKey } from './thread_rows.ts'

const place = {
  category: 'ai_threads',
  screens: 'ai_threads',
  heard: ({ threads }: Core) => void threads.tellAnew(),
} as const
const threads = rowAccess({
  table: 'agent_thread',
  key: 'id',
  fields: threadFields,
  fixed: { target: targetKey(ConversationTarget.of.global()), is_listed: 1 },
})

export const sharedChats = new SharedRows({
  ...place,
  kind: 'chat',
  read(db, id) {
    const hasAnswer = "SELECT 1 FROM agent_run WHERE thread_number = number AND status <> 'running'"
    const sql = `SELECT 1 FROM ${sharedThreads} AND id = ? AND EXISTS (${hasAnswer})`
    return db.get(sql, id) ? threads.read(db, id) : undefined
  },
  write(db, id, fields) {
    threads.write(db, id, fields)
    // Somebody has gone on with it elsewhere.
    const back = db.get<{ number: number }>(
      'UPDATE agent_thread SET is_listed = 1 WHERE id = ? AND is_listed = 0 RETURNING number',
      id,
    )
    if (back) sendTurnsAnew(db, back.number)
  },
  remove: (db, id) => void db.run('UPDATE agent_thread SET is_listed = 0 WHERE id = ?', id),
  holds(db, id, theirs) {
    if (theirs) return
    const sql =
      'SELECT turn_id AS turn FROM agent_run JOIN agent_thread ON number = thread_number WHERE agent_thread.id = ?'
    for (const { turn } of db.all<{ turn: string }>(sql, id)) doubtImages(db, turn)
  },
})

const runColumns = [
  'question_id',
  'status',
  'stop_reason',
  'started_at_ms',
  'finished_at_ms',
  'answer_started_at_ms',
  'failure',
  'input_tokens',
  'output_tokens',
]
const itemColumns = ['id', 'position', 'view', 'tool_output']

type Columns = Readonly<Record<string, string | number | null>>

interface Turn {
  readonly chat: string
  readonly run: Columns
  readonly items: readonly Columns[]
  /** Older versions know only one time for all of it: then what the question says stands in the items alone. */
  readonly hasWordsApart?: true
}

/**
 * A question with all that came of it: one thing, which nobody has in parts. What the question says has a time of its
 * own: who asks it again elsewhere has not chosen its old words.
 */
export const sharedTurns = new SharedRows({
  ...place,
  kind: 'chat_turn',
  read(db, id) {
    const run = db.get<Columns & { chat: string; runId: string }>(
      `SELECT chat.id AS chat, run.id AS runId, ${runColumns.map((name) => `run.${name}`)} FROM agent_run AS run
        JOIN ${sharedThreads} AND number = thread_number
        AND run.turn_id = ? AND run.status <> 'running' AND run.replaced_by IS NULL`,
      id,
    )
    if (!run) return undefined
    const { chat, runId, ...rest } = run
    const items = db.all<Columns>(
      `SELECT ${itemColumns} FROM agent_item WHERE run_id = ? ORDER BY position, id`,
      runId,
    )
    const turn: Turn = { chat, run: rest, items: items.map((item) => ({ ...item })), hasWordsApart: true }
    const question = items.find((item) => item.id === rest.question_id)
    return { turn, ...(question && { words: messageIn(question).content }) }
  },
  write(db, id, { turn, words }) {
    // Of a question that was removed in a conversation that was removed as well, a device may only know the words.
    if (!turn) return
    const { chat, run, items, hasWordsApart } = turn as Turn
    const thread = db.get<{ number: number }>('SELECT number FROM agent_thread WHERE id = ?', chat)
    const known = db.get<{ id: string; status: string }>(
      'SELECT id, status FROM agent_run WHERE turn_id = ? AND replaced_by IS NULL',
      id,
    )
    // It is being asked again here: what comes of that will be later than this.
    if (!thread || known?.status === 'running') return
    const place = { id: known?.id ?? id, turn: id, thread: thread.number, revision: anew(db, thread.number) }
    const worded = items.map((item) => {
      if (!hasWordsApart || words === undefined || item.id !== run.question_id) return item
      return { ...item, view: JSON.stringify({ ...messageIn(item), content: words }) }
    })
    writeTurn(db, place, run, worded)
    fetchImagesAgain(db, place.id)
  },
  holds: (db, id, theirs) => doubtImages(db, id, (theirs?.turn as Turn | undefined)?.items),
  // What it was asked may go over to another answer, with its images: the rest goes when all is read.
  remove: (db, id) =>
    void db.run("UPDATE agent_run SET replaced_by = '' WHERE turn_id = ? AND status <> 'running'", id),
  settle(db) {
    const gone = db.all<{ id: string; thread_number: number }>(
      "SELECT id, thread_number FROM agent_run WHERE replaced_by = ''",
    )
    for (const { id, thread_number } of gone) {
      anew(db, thread_number)
      db.run('DELETE FROM agent_item WHERE run_id = ?', id)
      db.run('DELETE FROM agent_run WHERE id = ?', id)
    }
  },
})

const messageIn = ({ view }: Columns) => JSON.parse(`${view}`) as { readonly content: string }

/** Removed, although something was asked there that whoever removed it had never seen. */
const removedUnseen = `SELECT number FROM agent_thread
  JOIN sync_record AS chat ON chat.kind = 'chat' AND chat.id = agent_thread.id
  JOIN sync_record AS removal ON removal.kind = 'chat_removal' AND removal.id = agent_thread.id
  WHERE is_listed = 0
    -- Older versions name nothing: what they remove is removed.
    AND (chat.removed = removal.changed OR chat.removed IN (SELECT value FROM json_each(removal.clocks)))
    AND EXISTS (SELECT 1 FROM agent_run WHERE thread_number = number AND replaced_by IS NULL
      AND turn_id NOT IN (SELECT key FROM json_each(removal.others)))`

/** What each removal of a conversation has removed with it, by the names of the questions. */
export const sharedChatRemovals = new SharedRows({
  ...place,
  kind: 'chat_removal',
  read: () => undefined,
  write() {},
  remove() {},
  forgetOthers() {},
  settle(db) {
    const unseen = db.all<{ number: number }>(removedUnseen)
    for (const { number } of unseen) notingAgain(db, () => listAgain(db, number))
  },
})

interface Place {
  readonly id: string
  readonly turn: string
  readonly thread: number
  readonly revision: number
}

function writeTurn(
  db: WritableDb,
  { id, turn, thread, revision }: Place,
  run: Columns,
  items: readonly Columns[],
): void {
  const given = runColumns.filter((name) => name in run)
  db.run(
    `INSERT INTO agent_run (id, turn_id, thread_number, revision, ${given})
      VALUES (?, ?, ?, ?, ${given.map(() => '?')})
      ON CONFLICT DO UPDATE SET revision = excluded.revision, replaced_by = NULL,
        ${given.map((name) => `${name} = excluded.${name}`)}`,
    ...[id, turn, thread, revision, ...given.map((name) => run[name] ?? null)],
  )
  db.run(
    'DELETE FROM agent_item WHERE run_id = ? AND id NOT IN (SELECT value FROM json_each(?))',
    id,
    JSON.stringify(items.map((item) => item.id)),
  )
  for (const item of items) {
    db.run(
      `INSERT INTO agent_item (thread_number, run_id, revision, ${itemColumns}) VALUES (?, ?, ?, ?, ?, ?, ?)
        ON CONFLICT DO UPDATE SET run_id = excluded.run_id, revision = excluded.revision,
          ${itemColumns.map((name) => `${name} = excluded.${name}`)}`,
      ...[thread, id, revision, ...itemColumns.map((name) => item[name] ?? null)],
    )
  }
}

/** Whoever follows the thread reads all of it again. */
function anew(db: WritableDb & ReadableDb, thread: number): number {
  const sql =
    'UPDATE agent_thread SET revision = revision + 1, removed_at_revision = revision + 1 WHERE number = ?'
  db.run(sql, thread)
  return (
    db.get<{ revision: number }>('SELECT revision FROM agent_thread WHERE number = ?', thread)?.revision ?? 0
  )
}
