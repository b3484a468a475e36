import {
  type AgentChildExecution,
  type AgentThreadCatalog,
  ConversationTarget,
} from '../../../protocol/agent_threads.ts'
import type { ReadableDb, WritableDb } from '../../runtime/database.ts'
import { activeRunOf, refuseInput, type ThreadRow, targetKey, threadByNumber } from './thread_rows.ts'

const listed = 'target = ? AND is_listed = 1'

export function readCatalog(db: ReadableDb, key: string): AgentThreadCatalog {
  const chosen = db.get<{ id: string }>(
    `SELECT id FROM agent_thread WHERE ${listed} AND choice_order > 0 ORDER BY choice_order DESC LIMIT 1`,
    key,
  )
  const rows = db.all<ThreadRow>(
    `SELECT * FROM agent_thread WHERE ${listed} ORDER BY updated_at_ms DESC, number DESC`,
    key,
  )
  return {
    selectedThreadId: chosen?.id,
    entries: rows.map((row) => ({
      threadId: row.id,
      agentId: row.agent_id,
      title: row.title,
      titled: row.is_titled === 1,
      activeExecutionId: activeRunOf(db, row.number),
      createdAtMs: row.created_at_ms,
      updatedAtMs: row.updated_at_ms,
    })),
  }
}

export function createThread(
  db: WritableDb,
  { target, title, agentId }: { target: ConversationTarget; title: string; agentId: string },
): ThreadRow {
  const nowMs = Date.now()
  const { lastInsertRowid } = db.run(
    `INSERT INTO agent_thread
      (id, target, agent_id, title, is_titled, is_listed, created_at_ms, updated_at_ms)
      VALUES (?, ?, ?, ?, 0, 1, ?, ?)`,
    crypto.randomUUID(),
    targetKey(target),
    agentId,
    cleanTitle(title),
    nowMs,
    nowMs,
  )
  chooseThread(db, lastInsertRowid)
  return threadByNumber(db, lastInsertRowid)
}

/** For a place of its own, from which alone it is found. */
export function createUnlistedThread(
  db: WritableDb,
  { title, agentId }: { title: string; agentId: string },
): ThreadRow {
  const nowMs = Date.now()
  const { lastInsertRowid } = db.run(
    `INSERT INTO agent_thread
      (id, target, agent_id, title, is_titled, is_listed, created_at_ms, updated_at_ms)
      VALUES (?, ?, ?, ?, 1, 0, ?, ?)`,
    crypto.randomUUID(),
    targetKey(ConversationTarget.of.global()),
    agentId,
    cleanTitle(title),
    nowMs,
    nowMs,
  )
  return threadByNumber(db, lastInsertRowid)
}

interface ChildThread {
  readonly agentId: string
  readonly title: string
  readonly runId: string
  readonly launch: Pick<AgentChildExecution, 'toolCallId' | 'status'>
}

/** For a run that has something done. No list has it; it is found by way of the run. */
export function createChildThread(
  db: WritableDb,
  parent: number,
  { agentId, title, runId, launch }: ChildThread,
): number {
  const nowMs = Date.now()
  return db.run(
    `INSERT INTO agent_thread
      (id, target, agent_id, title, is_titled, is_listed, created_at_ms, updated_at_ms, parent_run_id, launch)
      SELECT ?, target, ?, ?, 1, 0, ?, ?, ?, ? FROM agent_thread WHERE number = ?`,
    crypto.randomUUID(),
    agentId,
    cleanTitle(title),
    nowMs,
    nowMs,
    runId,
    JSON.stringify(launch),
    parent,
  ).lastInsertRowid
}

export function chooseThread(db: WritableDb, number: number): void {
  const next = 'SELECT max(choice_order) + 1 FROM agent_thread'
  db.run(`UPDATE agent_thread SET choice_order = (${next}) WHERE number = ?`, number)
}

export function touchThread(db: WritableDb, number: number): void {
  db.run('UPDATE agent_thread SET updated_at_ms = ? WHERE number = ?', Date.now(), number)
}

/**
 * Somebody may still have a conversation open that was removed, here or on another device: what they go on with comes
 * back. A thread that no list ever had was never removed from one.
 */
export function listAgain(db: WritableDb, number: number): void {
  const { changes } = db.run(
    `UPDATE agent_thread SET is_listed = 1, updated_at_ms = max(updated_at_ms + 1, ?)
      WHERE number = ? AND is_listed = 0
        AND id IN (SELECT id FROM sync_record WHERE kind = 'chat' AND removed > 0)`,
    Date.now(),
    number,
  )
  if (changes > 0) sendTurnsAnew(db, number)
}

/** What was said before may have left the cloud with the conversation. */
export function sendTurnsAnew(db: WritableDb, number: number): void {
  db.run(
    `UPDATE sync_record SET unsent = max(changed, 1) WHERE kind = 'chat_turn' AND unsent = 0
      AND id IN (SELECT turn_id FROM agent_run WHERE thread_number = ?)`,
    number,
  )
}

export function renameThread(db: WritableDb, number: number, title: string): void {
  db.run('UPDATE agent_thread SET title = ?, is_titled = 1 WHERE number = ?', cleanTitle(title), number)
}

export function suggestTitle(db: WritableDb, { number, is_titled }: ThreadRow, offered: string): void {
  if (is_titled === 0) renameThread(db, number, shorten(cleanTitle(offered)))
}

/** The question at that place, as short as a title; nothing when it has no words. */
export function titleOfQuestion(db: ReadableDb, thread: number, position: number): string {
  const question = db.get<{ readonly content: string }>(
    "SELECT view ->> 'content' AS content FROM agent_item WHERE thread_number = ? AND position = ?",
    thread,
    position,
  )
  return shorten(oneLine(question?.content ?? ''))
}

function cleanTitle(title: string): string {
  const clean = oneLine(title)
  return clean === '' ? refuseInput('title') : clean
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

const longestSuggestion = 48

/** At the end of a word, unless that costs half of it. Signs made of several codes stay whole. */
function shorten(title: string): string {
  const signs = Array.from(new Intl.Segmenter().segment(title), ({ segment }) => segment)
  if (signs.length <= longestSuggestion) return title
  const space = signs.lastIndexOf(' ', longestSuggestion)
  const end = space > longestSuggestion / 2 ? space : longestSuggestion
  return `${signs.slice(0, end).join('')}…`
}
