import { parentPort, workerData } from 'node:worker_threads'
import type { CoreQuestion } from '../protocol/core_questions.ts'
import type { SavingNews } from '../protocol/engine_downloads.ts'
import { firstCalls, nameOfCall } from '../protocol/first_calls.ts'
import {
  type ChosenFile,
  type HandedFile,
  newPrivatePath,
  type PrivateContent,
} from '../protocol/private_content.ts'
import { FromCore, FromCoreMessage, ToCore, tellWindow } from '../protocol/transport.ts'
import { encode } from '../protocol/wire/wire.ts'
import { returnUnusedMemory } from '../threads/unused_memory.ts'
import { startupLook } from './preferences/preferences.ts'
import type { Reply } from './runtime/answers.ts'
import { Core, type CoreOptions } from './runtime/core.ts'
import { openRuntime } from './runtime/runtime.ts'
import { frontUrl } from './workspace/shown_page.ts'

interface StartOptions {
  readonly dbPath: string
  readonly userUuid: string
}

/** The thread on which the core runs. Messages are texts in base64, passed on by the host as they are. */
if (!parentPort) throw new Error('the core runs on a thread of its own')
const port = parentPort

let replies: Reply[] = []

/** The start has more urgent work than what an earlier run has left. */
const leftWorkAfterMs = 5000
const checkAfterMs = 15_000

/** The port of the calls that are answered before a window asks, and the last answer there. */
const beforeWindow = 0
let firstAnswer: Uint8Array | undefined
/** A longer one, as thousands of bookmarks make it, would hold up the document: the window asks for it. */
const longestFirstAnswer = 128 * 1024

/** All replies of one turn share one message. */
function send(reply: Reply): void {
  if (reply.port === beforeWindow) {
    firstAnswer = reply.message
    return
  }
  if (replies.push(reply) === 1) setImmediate(flush)
}

function flush(): void {
  const messages = replies.map((reply) => FromCore.of.reply(reply))
  replies = []
  port.postMessage(tellWindow(FromCoreMessage, messages, FromCore.of.elsewhere, offer))
}

/** The host hears of it before the window can. */
function offer(content: PrivateContent): string {
  const path = newPrivatePath()
  port.postMessage({ offered: content, path })
  return path
}

const { start, ...options } = workerData as Omit<
  CoreOptions,
  'send' | 'offer' | 'tellHost' | 'report' | 'onRescue' | 'onRescued' | 'onMended'
> & {
  start: StartOptions
}
const core = new Core({
  ...options,
  send,
  offer,
  tellHost: (wish) => port.postMessage({ wish }),
  report: (report) => port.postMessage({ report }),
  onRescue: () => port.postMessage({ rescuing: true }),
  onRescued: (rescued) => port.postMessage({ rescued }),
  onMended() {
    port.postMessage({ rescuing: false })
    port.postMessage(encode(FromCoreMessage, [FromCore.of.mended()]).toBase64())
  },
  searchOrigin: process.env.VEXLAN_SEARCH_ORIGIN,
  // Tests leave nothing in the person's own store.
  usesSystemStore: process.env.VEXLAN_KEEPS_SECRETS_IN_PROFILE !== 'yes',
})
returnUnusedMemory(() => core.open?.database.forgetStatements())
port.on('message', (message: string | HandedFile | ChosenFile | SavingNews | CoreQuestion | null) => {
  if (typeof message === 'string') return core.receive(Uint8Array.fromBase64(message))
  if (message && 'question' in message) return answerHost(message)
  if (message && 'saving' in message) {
    if (message.saving === 'ends') core.downloads.end()
    else core.downloads.noteEngine(message.saving)
    return
  }
  if (message && 'chosen' in message) return core.learning.offerFile(message)
  if (message) return core.handed.put(message.name, message.file)
  core.close()
  port.close()
})

function answerHost({ question, family, name, argument }: CoreQuestion): void {
  try {
    const answers = core[family] as unknown as Record<string, (argument: unknown) => unknown>
    port.postMessage({ question, answer: answers[name]?.(argument) })
  } catch (error) {
    port.postMessage({ question, error: (error as Error).message })
  }
}

/** The database is opened at once: the window's own start then only joins, and meets the same error if it failed. */
try {
  openRuntime(core, start.dbPath, start.userUuid)
  const answers: Record<string, string> = {}
  for (const call of firstCalls(start)) {
    await core.answers.call(ToCore.of.call({ port: beforeWindow, ...call }))
    if (firstAnswer && firstAnswer.length <= longestFirstAnswer)
      answers[nameOfCall(call)] = firstAnswer.toBase64()
  }
  port.postMessage({ started: { ...startupLook(core.db()), frontUrl: frontUrl(core.db()), answers } })
  core.runLater('resumeLearning', leftWorkAfterMs, () => core.learning.begin())
  // Without a database the thread has to end: its next start gives the reason.
  setTimeout(() => void core.checkData(), checkAfterMs).unref()
} catch {
  port.postMessage({ started: {} })
}
