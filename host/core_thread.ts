import { once } from 'node:events'
import { getCompileCacheDir } from 'node:module'
import { Worker } from 'node:worker_threads'
import { FromCore, FromCoreMessage } from '../protocol/transport.ts'
import { ByteWriter } from '../protocol/wire/wire.ts'

export interface CoreThreadOptions {
  readonly supportFolder: string
  readonly appVersion: string
  readonly buildNumber: string
  readonly start: { readonly dbPath: string; readonly userUuid: string }
}

/** What the core says when its database is open: the first document is made from it. */
export interface CoreStart {
  readonly themeMode?: string
  readonly reduceMotion?: boolean
}

/** Runs the core on a thread of its own and passes messages through as they are. */
export class CoreThread {
  readonly #options: CoreThreadOptions
  readonly #send: (base64: string) => void
  readonly #onDied: (reason: string) => void
  #worker: Worker | undefined
  #isClosing = false
  readonly started: Promise<CoreStart>
  #reportStart: (start: CoreStart) => void = () => {}

  constructor(
    options: CoreThreadOptions,
    send: (base64: string) => void,
    onDied: (reason: string) => void = () => {},
  ) {
    this.#options = options
    this.#send = send
    this.#onDied = onDied
    this.started = new Promise((resolve) => {
      this.#reportStart = resolve
    })
    this.#start()
  }

  /** A thread that has died is started again by the next call. */
  receive(base64: string): void {
    if (this.#isClosing) return
    const worker = this.#worker ?? this.#start()
    worker.postMessage(base64)
  }

  /** Ends the thread in the middle of whatever it does. */
  async kill(): Promise<void> {
    await this.#worker?.terminate()
  }

  async close(): Promise<void> {
    this.#isClosing = true
    const worker = this.#worker
    if (!worker) return
    worker.postMessage(null)
    const tooLate = setTimeout(() => worker.terminate(), 3000)
    await once(worker, 'exit')
    clearTimeout(tooLate)
  }

  #start(): Worker {
    const compiled = getCompileCacheDir()
    const worker = new Worker(new URL('../core/main.ts', import.meta.url), {
      workerData: this.#options,
      // A thread does not share the compiled sources of the one that starts it by itself.
      env: compiled ? { ...process.env, NODE_COMPILE_CACHE: compiled } : process.env,
    })
    let reason = 'the core has stopped'
    worker.on('message', (message: string | { started: CoreStart }) => {
      if (typeof message === 'string') this.#send(message)
      else this.#reportStart(message.started)
    })
    worker.on('error', (error) => {
      reason = String(error)
    })
    worker.on('exit', () => {
      this.#worker = undefined
      this.#reportStart({})
      if (this.#isClosing) return
      this.#sendEnded(reason)
      this.#onDied(reason)
    })
    this.#worker = worker
    return worker
  }

  #sendEnded(reason: string): void {
    const out = new ByteWriter()
    FromCoreMessage.write(out, [FromCore.of.ended({ reason })])
    this.#send(out.finish().toBase64())
  }
}
