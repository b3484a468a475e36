import { message } from '../core/ai/threads/heard_thread.ts'
import { beginRun, endRun } from '../core/ai/threads/runs.ts'
import { questionDistance } from '../core/ai/threads/thread_contents.ts'
import { testCore } from '../core/runtime/test_core.ts'
import { ConversationTarget, createAgentThread } from '../protocol/agent_threads.ts'

/** 500 questions with their answers, in a profile that no browser has open. */
export async function storeLongChat(supportFolder: string): Promise<void> {
  const window = testCore(supportFolder)
  await window.open()
  await window.call(createAgentThread, { target: ConversationTarget.of.global(), title: 'Long' })
  const { db, threads } = window.core
  const thread = 1
  for (let turn = 1; turn <= 500; turn++) {
    threads.contents.change(thread, (revision) => {
      const step = { db: db(), thread, revision }
      const [runId, id] = [crypto.randomUUID(), crypto.randomUUID()]
      const position = turn * questionDistance
      beginRun(step, runId, id)
      threads.contents.put(thread, revision, {
        id,
        runId,
        position,
        view: message('user', `Question ${turn}`),
      })
      const answer = `An answer with **some** words.\n\n${'And a few more of them. '.repeat(12)}`
      const view = message('assistant', answer)
      threads.contents.put(thread, revision, { id: crypto.randomUUID(), runId, position: position + 1, view })
      endRun(step, runId, { status: 'completed', stopReason: 'endTurn' })
    })
  }
  window.core.close()
}
