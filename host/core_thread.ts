import { getCompileCacheDir, getSourceMapsSupport } from 'node:module'
import { Worker } from 'node:worker_threads'
import type { ActivityReport } from '../protocol/activity.ts'
import type { CoreAnswer, CoreQuestion } from '../protocol/core_questions.ts'
import type { DownloadWish, SavingNews } from '../protocol/engine_downloads.ts'
import type { AskExtensions } from '../protocol/extension_runs.ts'
import type { AskAnswers } from '../protocol/kept_answers.ts'
import type { ChosenFile, HandedFile, PrivateContent } from '../protocol/private_content.ts'
import type { AskSessions } from '../protocol/session_storage.ts'
import type { KnownAtStart, StartRecord } from '../protocol/start_record.ts'
import { FromCore, FromCoreMessage } from '../protocol/transport.ts'
import type { AskUserScripts } from '../protocol/user_script_runs.ts'
import { encode } from '../protocol/wire/wire.ts'
import type { feedbackServiceOf } from './services.ts'

interface CoreThreadOptions {
  readonly supportFolder: string
  readonly partFolder: string
  readonly appVersion: string
  readonly buildNumber: string
  readonly feedbackService: ReturnType<typeof feedbackServiceOf>
  readonly start: { readonly dbPath: string; readonly userUuid: string }
}

/** What the core says when its database is open: the first document is made from it. */
type CoreStart = Pick<StartRecord, 'themeMode' | 'reduceMotion'> &
  Partial<Pick<KnownAtStart, 'answers'>> & { readonly frontUrl?: string }

type FromThread =
  | string
  | { readonly started: CoreStart }
  | { readonly rescuing: boolean }
  | { readonly rescued: object }
  | { readonly offered: PrivateContent; readonly path: string }
  | { readonly wish: DownloadWish }
  | { readonly report: ActivityReport }
  | CoreAnswer

interface CoreThreadEvents {
  /** What the core says to the window. */
  onMessage(base64: string): void
  onOffered(path: string, content: PrivateContent): void
  onWish(wish: DownloadWish): void
  onReport(report: ActivityReport): void
  /** Its database was damaged, and another one has taken its place. */
  onRescued(report: object): void
  onDied(error: unknown): void
}

/** Runs the core on a thread of its own and passes messages through as they are. */
export class CoreThread {
  readonly #options: CoreThreadOptions
  #events: CoreThreadEvents | undefined
  /** What was said before anybody listened. */
  #early: ((events: CoreThreadEvents) => void)[] = []
  #worker: Worker | undefined
  #isClosing = false
  readonly #questions = new Map<number, PromiseWithResolvers<never>>()
  #lastQuestion = 0
  readonly started: Promise<CoreStart>
  #reportStart: (start: CoreStart) => void = () => {}
  /** It saves what a damaged database still holds, and answers nothing until then. */
  isRescuing = false

  constructor(options: CoreThreadOptions) {
    this.#options = options
    this.started = new Promise((resolve) => {
      this.#reportStart = resolve
    })
    this.#start()
  }

  /** It begins before there is anything that could listen. */
  listen(events: CoreThreadEvents): void {
    this.#events = events
    for (const tell of this.#early) tell(events)
    this.#early = []
  }

  #tell(tell: (events: CoreThreadEvents) => void): void {
    if (this.#events) tell(this.#events)
    else this.#early.push(tell)
  }

  /** A thread that has died is started again by the next call. */
  receive(base64: string): void {
    if (this.#isClosing) return
    const worker = this.#worker ?? this.#start()
    worker.postMessage(base64)
  }

  /** Gives the core a file; a call of the window says what to do with it. Or tells it what the engine saves. */
  hand(handed: HandedFile | ChosenFile | SavingNews): void {
    if (!this.#isClosing) this.#worker?.postMessage(handed)
  }

  readonly askUserScripts: AskUserScripts = (name, argument) => this.#ask('userScripts', name, argument)
  readonly askExtensions: AskExtensions = (name, argument) => this.#ask('extensions', name, argument)
  readonly askSessions: AskSessions = (name, argument) => this.#ask('sessions', name, argument)

  readonly askAnswers: AskAnswers = (name, argument) => this.#ask('keptAnswers', name, argument)

  /** Fails with the core's words, or when the thread ends. */
  #ask(family: CoreQuestion['family'], name: string, argument: unknown): Promise<never> {
    const question = ++this.#lastQuestion
    const answer = Promise.withResolvers<never>()
    if (!this.#worker || this.#isClosing) return Promise.reject(new Error('the core has stopped'))
    this.#questions.set(question, answer)
    this.#worker.postMessage({ question, family, name, argument } satisfies CoreQuestion)
    return answer.promise
  }

  /** Ends the thread in the middle of whatever it does. */
  async kill(): Promise<void> {
    await this.#worker?.terminate()
  }

  async close(): Promise<void> {
    this.#isClosing = true
    const worker = this.#worker
    if (!worker) return
    // Also after an error, which `once` would pass on.
    const ended = new Promise((resolve) => worker.once('exit', resolve))
    worker.postMessage(null)
    const tooLate = setTimeout(() => worker.terminate(), 3000)
    await ended
    clearTimeout(tooLate)
  }

  #start(): Worker {
    const compiled = getCompileCacheDir()
    const worker = new Worker(new URL('../core/main.ts', import.meta.url), {
      workerData: this.#options,
      // A thread does not share the compiled sources of the one that starts it by itself.
      env: compiled ? { ...process.env, NODE_COMPILE_CACHE: compiled } : process.env,
      ...(getSourceMapsSupport().enabled && { execArgv: ['--enable-source-maps'] }),
    })
    let error: unknown = 'the core has stopped'
    worker.on('message', (message: FromThread) => {
      if (typeof message === 'string') this.#tell((events) => events.onMessage(message))
      else if ('offered' in message) this.#tell((events) => events.onOffered(message.path, message.offered))
      else if ('wish' in message) this.#tell((events) => events.onWish(message.wish))
      else if ('report' in message) this.#tell((events) => events.onReport(message.report))
      else if ('question' in message) this.#takeAnswer(message)
      else if ('rescued' in message) this.#tell((events) => events.onRescued(message.rescued))
      else if ('rescuing' in message) this.isRescuing = message.rescuing
      else {
        this.isRescuing = false
        this.#reportStart(message.started)
      }
    })
    worker.on('error', (thrown) => {
      error = thrown
    })
    worker.on('exit', () => {
      this.#worker = undefined
      this.#reportStart({})
      for (const { reject } of this.#questions.values()) reject(new Error('the core has stopped'))
      this.#questions.clear()
      if (this.#isClosing) return
      const ended = encode(FromCoreMessage, [FromCore.of.ended({ reason: String(error) })]).toBase64()
      this.#tell((events) => {
        events.onMessage(ended)
        events.onDied(error)
      })
    })
    this.#worker = worker
    return worker
  }

  #takeAnswer(message: CoreAnswer): void {
    const asked = this.#questions.get(message.question)
    this.#questions.delete(message.question)
    if ('error' in message) asked?.reject(new Error(message.error))
    else asked?.resolve(message.answer as never)
  }
}
