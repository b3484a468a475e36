import { message } from '../core/ai/threads/heard_thread.ts'
import { beginRun, endRun } from '../core/ai/threads/runs.ts'
import { questionDistance } from '../core/ai/threads/thread_contents.ts'
import { testCore } from '../core/runtime/test_core.ts'
import { ConversationTarget, createAgentThread } from '../protocol/agent_threads.ts'

type Core = ReturnType<typeof testCore>['core']

/** 500 questions with their answers, in a profile that no browser has open. */
export function storeLongChat(supportFolder: string): Promise<void> {
  return store(supportFolder, (core) => {
    const answer = `An answer with **some** words.\n\n${'And a few more of them. '.repeat(12)}`
    for (let turn = 1; turn <= 500; turn++) storeTurn(core, 1, turn, [`Question ${turn}`, answer])
  })
}

/** A chat whose assistant has had another one do something. */
export function storeChatWithTask(supportFolder: string): Promise<void> {
  return store(supportFolder, (core) => {
    const runId = storeTurn(core, 1, 1, ['Tidy up', 'I have asked the helper.'])
    const launch = JSON.stringify({ toolCallId: 'call', status: 'launched' })
    const sql = `INSERT INTO agent_thread (id, target, agent_id, title, is_titled, is_listed, created_at_ms,
        updated_at_ms, parent_run_id, launch)
      SELECT 'task', target, 'helper', 'Task', 1, 0, 1, 1, ?, ? FROM agent_thread`
    core.db().transaction(() => core.db().run(sql, runId, launch))
    storeTurn(core, 2, 1, ['Tidy the desk', 'It is tidy.'])
  })
}

async function store(supportFolder: string, fill: (core: Core) => void): Promise<void> {
  const window = testCore(supportFolder)
  await window.open()
  await window.call(createAgentThread, { target: ConversationTarget.of.global(), title: 'Stored' })
  fill(window.core)
  window.core.close()
}

/** Answers the run's id. */
function storeTurn(
  { db, threads }: Core,
  thread: number,
  turn: number,
  said: readonly [string, string],
): string {
  const [runId, questionId] = [crypto.randomUUID(), crypto.randomUUID()]
  const position = turn * questionDistance
  threads.contents.change(thread, (revision) => {
    const step = { db: db(), thread, revision }
    const put = (id: string, at: number, view: ReturnType<typeof message>) =>
      threads.contents.put(thread, revision, { id, runId, position: at, view })
    beginRun(step, runId, questionId)
    put(questionId, position, message('user', said[0]))
    put(crypto.randomUUID(), position + 1, message('assistant', said[1]))
    endRun(step, runId, { status: 'completed', stopReason: 'endTurn' })
  })
  return runId
}
