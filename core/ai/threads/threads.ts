import * as calls from '../../../protocol/agent_threads.ts'
import { AgentThreadError } from '../../../protocol/errors.ts'
import type { Handle } from '../../../protocol/wire/wire.ts'
import { fail } from '../../runtime/answers.ts'
import type { Core } from '../../runtime/core.ts'
import { agentFor } from '../providers/agents.ts'
import {
  chooseThread,
  createThread,
  readCatalog,
  renameThread,
  suggestTitle,
  touchThread,
} from './catalog.ts'
import { ImageUploads, imageLimits, readImage } from './images.ts'
import { forgetPrivateThreads, privateThreads } from './private_threads.ts'
import { editQuestion } from './runs.ts'
import { type ItemRow, ThreadContents } from './thread_contents.ts'
import {
  activeRunOf,
  handleOf,
  missingThread,
  refuseInput,
  type ThreadRow,
  targetKey,
  targetOf,
  threadById,
  threadOf,
} from './thread_rows.ts'

/** The conversations that the core keeps. Runs add to them by `contents`. */
export class AgentThreads {
  readonly contents: ThreadContents
  readonly uploads = new ImageUploads()
  readonly #core: Core
  readonly #listeners = new Set<(news: calls.AgentThreadsNews) => void>()

  constructor(core: Core) {
    this.#core = core
    this.contents = new ThreadContents(core.db)
    this.#answerCatalog()
    this.#answerContents()
  }

  /** Other devices may have changed any conversation. */
  tellAnew(): void {
    this.contents.tellAnew()
    this.tell(calls.AgentThreadsNews.of.catalog({ target: calls.ConversationTarget.of.global() }))
  }

  /** To everybody who follows the threads as such. */
  tell(news: calls.AgentThreadsNews): void {
    for (const hear of this.#listeners) hear(news)
  }

  tellCatalog(thread: ThreadRow): void {
    this.tell(calls.AgentThreadsNews.of.catalog({ target: targetOf(thread) }))
  }

  close(): void {
    try {
      if (this.#core.open) forgetPrivateThreads(this.#core.db())
    } catch {
      // On a full disk they wait for the next start.
    }
  }

  #answerCatalog(): void {
    const { answer, answerStream, db } = this.#core
    answer(calls.getAgentThreadCatalog, ({ target }) => readCatalog(db(), targetKey(target)))
    answer(calls.createAgentThread, ({ target, title }) => {
      const created = db().transaction(() =>
        createThread(db(), { target, title, agentId: agentFor(target, title) }),
      )
      this.tellCatalog(created)
      return handleOf(created)
    })
    const open = (target: calls.ConversationTarget, threadId: string) => {
      const row = threadById(db(), threadId)
      return row.target === targetKey(target) ? row : missingThread(threadId)
    }
    answer(calls.openAgentThread, ({ target, threadId }) => handleOf(open(target, threadId)))
    answer(calls.selectAgentThread, ({ target, threadId }) => {
      const row = open(target, threadId)
      chooseThread(db(), row.number)
      return handleOf(row)
    })
    answer(calls.openChildAgentThread, ({ parent, childThreadId, agentId }) => {
      const child = threadById(db(), childThreadId)
      const sql = 'SELECT 1 FROM agent_run WHERE id = ? AND thread_number = ?'
      const isChild = db().get(sql, child.parent_run_id, threadOf(db(), parent).number) !== undefined
      return isChild && child.agent_id === agentId ? handleOf(child) : missingThread(childThreadId)
    })

    const change = (thread: Handle, work: (row: ThreadRow) => void) => {
      const row = threadOf(db(), thread)
      work(row)
      this.tellCatalog(row)
      return readCatalog(db(), row.target)
    }
    answer(calls.touchAgentThread, ({ thread }) => change(thread, ({ number }) => touchThread(db(), number)))
    answer(calls.renameAgentThread, ({ thread, title }) =>
      change(thread, ({ number }) => renameThread(db(), number, title)),
    )
    answer(calls.suggestAgentThreadTitle, ({ thread, title }) =>
      change(thread, (row) => suggestTitle(db(), row, title)),
    )
    answer(calls.deleteAgentThread, ({ thread }) =>
      change(thread, ({ number }) => {
        this.#core.runner.cancelThread(number)
        db().run('UPDATE agent_thread SET is_listed = 0 WHERE number = ?', number)
      }),
    )
    answer(calls.forgetPrivateAgentThreads, () => {
      for (const { number } of privateThreads(db())) this.#core.runner.cancelThread(number)
      forgetPrivateThreads(db())
      this.tell(calls.AgentThreadsNews.of.catalog({ target: calls.ConversationTarget.of.privateWindows() }))
    })
    answerStream(calls.followAgentThreads, (_, { item }) => {
      this.#listeners.add(item)
      return () => this.#listeners.delete(item)
    })
  }

  #answerContents(): void {
    const { answer, answerStream, db, options } = this.#core
    answerStream(calls.followAgentThread, ({ thread, knownRevision }, { item }) =>
      this.contents.follow(threadOf(db(), thread).number, knownRevision, item),
    )
    answer(calls.readEarlierItems, ({ thread, beforePosition }) =>
      this.contents.readEarlier(threadOf(db(), thread), beforePosition),
    )
    answer(calls.deleteUserMessage, ({ thread, messageId }) => {
      const { number, question } = this.#question(thread, messageId)
      this.contents.change(number, (revision, removed) => {
        db().run('DELETE FROM agent_item WHERE id = ?', messageId)
        removed([messageId])
        // Whoever asked for the answer once more would ask another question.
        db().run(
          `UPDATE agent_item SET view = json_remove(view, '$.stopReason'), revision = ?
            WHERE run_id = ? AND view ->> 'stopReason' IS NOT NULL`,
          revision,
          question.run_id,
        )
      })
      db().emptyLog()
      return this.contents.snapshot(number)
    })
    answer(calls.editUserMessage, ({ thread, messageId, content }) => {
      const { number } = this.#question(thread, messageId)
      if (content.trim() === '') refuseInput('content')
      this.contents.change(number, (revision) =>
        editQuestion({ db: db(), thread: number, revision }, messageId, content.trim()),
      )
      this.tellCatalog(threadOf(db(), thread))
      db().emptyLog()
      return this.contents.snapshot(number)
    })

    answer(calls.getImageUploadLimits, () => imageLimits)
    answer(calls.uploadImagePiece, ({ name, start, piece }) => this.uploads.add(name, start, piece))
    answer(calls.loadAgentImage, ({ threadId, imageId }) => readImage(db(), { threadId, id: imageId }))
    answer(calls.offerAgentImage, ({ threadId, imageId }) =>
      options.offer(readImage(db(), { threadId, id: imageId })),
    )
  }

  /** While the thread answers, what it was asked stays as it is. */
  #question(thread: Handle, messageId: string): { readonly number: number; readonly question: ItemRow } {
    const db = this.#core.db()
    const { number } = threadOf(db, thread)
    const executionId = activeRunOf(db, number)
    if (executionId !== undefined)
      fail(AgentThreadError, AgentThreadError.of.activeExecution({ executionId }))
    const sql = `SELECT * FROM agent_item WHERE id = ? AND thread_number = ? AND view ->> 'role' = 'user'`
    return { number, question: db.get<ItemRow>(sql, messageId, number) ?? missingThread(messageId) }
  }
}
