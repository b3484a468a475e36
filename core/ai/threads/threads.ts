import * as calls from '../../../protocol/agent_threads.ts'
import { AgentThreadError } from '../../../protocol/errors.ts'
import type { ArgumentsOf, Handle } from '../../../protocol/wire/wire.ts'
import { fail } from '../../runtime/answers.ts'
import type { Core } from '../../runtime/core.ts'
import type { Database } from '../../runtime/database.ts'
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
    this.contents = new ThreadContents(core.threadDb)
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
    this.#core.privateThreads.forget()
  }

  #answerCatalog(): void {
    const { answer, answerStream, threadDb, privateThreads } = this.#core
    const dbFor = ({ tag }: calls.ConversationTarget) =>
      tag === 'privateWindows' ? privateThreads.db() : this.#core.db()
    answer(calls.getAgentThreadCatalog, ({ target }) => readCatalog(dbFor(target), targetKey(target)))
    answer(calls.createAgentThread, ({ target, title }) => {
      const db = dbFor(target)
      const created = db.transaction(() =>
        createThread(db, { target, title, agentId: agentFor(target, title) }),
      )
      this.tellCatalog(created)
      return handleOf(created)
    })
    const open = (target: calls.ConversationTarget, threadId: string) => {
      const row = threadById(dbFor(target), threadId)
      return row.target === targetKey(target) ? row : missingThread(threadId)
    }
    answer(calls.openAgentThread, ({ target, threadId }) => handleOf(open(target, threadId)))
    answer(calls.selectAgentThread, ({ target, threadId }) => {
      const row = open(target, threadId)
      chooseThread(threadDb(row.number), row.number)
      return handleOf(row)
    })
    answer(calls.openChildAgentThread, ({ parent, childThreadId, agentId }) => {
      const { number } = threadOf(threadDb, parent)
      const db = threadDb(number)
      const child = threadById(db, childThreadId)
      const sql = 'SELECT 1 FROM agent_run WHERE id = ? AND thread_number = ?'
      const isChild = db.get(sql, child.parent_run_id, number) !== undefined
      return isChild && child.agent_id === agentId ? handleOf(child) : missingThread(childThreadId)
    })

    const change = (thread: Handle, work: (row: ThreadRow, db: Database) => void) => {
      const row = threadOf(threadDb, thread)
      const db = threadDb(row.number)
      work(row, db)
      this.tellCatalog(row)
      return readCatalog(db, row.target)
    }
    answer(calls.touchAgentThread, ({ thread }) =>
      change(thread, ({ number }, db) => touchThread(db, number)),
    )
    answer(calls.renameAgentThread, ({ thread, title }) =>
      change(thread, ({ number }, db) => renameThread(db, number, title)),
    )
    answer(calls.suggestAgentThreadTitle, ({ thread, title }) =>
      change(thread, (row, db) => suggestTitle(db, row, title)),
    )
    answer(calls.deleteAgentThread, ({ thread }) =>
      change(thread, ({ number }, db) => {
        this.#core.runner.cancelThread(number)
        db.run('UPDATE agent_thread SET is_listed = 0 WHERE number = ?', number)
      }),
    )
    answer(calls.forgetPrivateAgentThreads, () => {
      for (const number of privateThreads.numbers()) this.#core.runner.cancelThread(number)
      privateThreads.forget()
      this.tell(calls.AgentThreadsNews.of.catalog({ target: calls.ConversationTarget.of.privateWindows() }))
    })
    answerStream(calls.followAgentThreads, (_, { item }) => {
      this.#listeners.add(item)
      return () => this.#listeners.delete(item)
    })
  }

  #answerContents(): void {
    const { answer, answerStream, threadDb, options } = this.#core
    answerStream(calls.followAgentThread, ({ thread, knownRevision }, { item }) =>
      this.contents.follow(threadOf(threadDb, thread).number, knownRevision, item),
    )
    answer(calls.readEarlierItems, ({ thread, beforePosition }) =>
      this.contents.readEarlier(threadOf(threadDb, thread), beforePosition),
    )
    answer(calls.deleteUserMessage, ({ thread, messageId }) => {
      const { db, number, question } = this.#question(thread, messageId)
      this.contents.change(number, (revision, removed) => {
        db.run('DELETE FROM agent_item WHERE id = ?', messageId)
        removed([messageId])
        // Whoever asked for the answer once more would ask another question.
        db.run(
          `UPDATE agent_item SET view = json_remove(view, '$.stopReason'), revision = ?
            WHERE run_id = ? AND view ->> 'stopReason' IS NOT NULL`,
          revision,
          question.run_id,
        )
      })
      db.emptyLog()
      return this.contents.snapshot(number)
    })
    answer(calls.editUserMessage, ({ thread, messageId, content }) => {
      const { db, number } = this.#question(thread, messageId)
      if (content.trim() === '') refuseInput('content')
      this.contents.change(number, (revision) =>
        editQuestion({ db, thread: number, revision }, messageId, content.trim()),
      )
      this.tellCatalog(threadOf(threadDb, thread))
      db.emptyLog()
      return this.contents.snapshot(number)
    })

    answer(calls.getImageUploadLimits, () => imageLimits)
    answer(calls.uploadImagePiece, ({ name, start, piece }) => this.uploads.add(name, start, piece))
    const imageOf = ({ threadId, imageId }: ArgumentsOf<typeof calls.loadAgentImage>) => {
      const isPrivate = this.#core.privateThreads.has(threadId)
      const db = isPrivate ? this.#core.privateThreads.db() : this.#core.db()
      return readImage(db, { threadId, id: imageId })
    }
    answer(calls.loadAgentImage, imageOf)
    answer(calls.offerAgentImage, (image) => options.offer(imageOf(image)))
  }

  /** While the thread answers, what it was asked stays as it is. */
  #question(thread: Handle, messageId: string) {
    const { number } = threadOf(this.#core.threadDb, thread)
    const db = this.#core.threadDb(number)
    const executionId = activeRunOf(db, number)
    if (executionId !== undefined)
      fail(AgentThreadError, AgentThreadError.of.activeExecution({ executionId }))
    const sql = `SELECT * FROM agent_item WHERE id = ? AND thread_number = ? AND view ->> 'role' = 'user'`
    return { db, number, question: db.get<ItemRow>(sql, messageId, number) ?? missingThread(messageId) }
  }
}
