import type { ConversationTarget } from '../../../protocol/agent_threads.ts'
import { AgentThreadError } from '../../../protocol/errors.ts'
import { Handle } from '../../../protocol/wire/wire.ts'
import { fail } from '../../runtime/answers.ts'
import type { ReadableDb } from '../../runtime/database.ts'

export interface ThreadRow {
  readonly number: number
  readonly id: string
  readonly target: string
  readonly agent_id: string
  readonly title: string
  readonly is_titled: number
  readonly revision: number
  readonly removed_at_revision: number
  readonly created_at_ms: number
  readonly updated_at_ms: number
  readonly parent_run_id: string | null
}

export function threadOf(threadDb: (thread: number) => ReadableDb, { pointer }: Handle): ThreadRow {
  return threadByNumber(threadDb(Number(pointer)), Number(pointer))
}

export function threadByNumber(db: ReadableDb, number: number): ThreadRow {
  const row = db.get<ThreadRow>('SELECT * FROM agent_thread WHERE number = ?', number)
  return row ?? missingThread(String(number))
}

export function threadById(db: ReadableDb, id: string): ThreadRow {
  return db.get<ThreadRow>('SELECT * FROM agent_thread WHERE id = ?', id) ?? missingThread(id)
}

/** The thread that the person sees: a run there has started the others. */
export function conversationOf(db: ReadableDb, number: number): number {
  const sql = `SELECT agent_run.thread_number AS above FROM agent_thread
    JOIN agent_run ON agent_run.id = parent_run_id WHERE number = ?`
  const above = db.get<{ above: number }>(sql, number)?.above
  return above === undefined ? number : conversationOf(db, above)
}

export function handleOf({ number }: Pick<ThreadRow, 'number'>): Handle<'AgentThread'> {
  return new Handle('AgentThread', BigInt(number))
}

/** Targets are read from messages, so their fields always stand in the same order. */
export const targetKey = (target: ConversationTarget) => JSON.stringify(target)
export const targetOf = ({ target }: ThreadRow) => JSON.parse(target) as ConversationTarget

export function activeRunOf(db: ReadableDb, number: number): string | undefined {
  const sql = "SELECT id FROM agent_run WHERE thread_number = ? AND status = 'running' ORDER BY rowid LIMIT 1"
  return db.get<{ id: string }>(sql, number)?.id
}

export function missingThread(id: string): never {
  fail(AgentThreadError, AgentThreadError.of.notFound({ field0: id }))
}

export function refuseInput(why: string): never {
  fail(AgentThreadError, AgentThreadError.of.invalidInput({ field0: why }))
}
