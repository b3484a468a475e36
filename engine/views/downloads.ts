import { rmSync } from 'node:fs'
import { mkdir, open, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { CDPSession, Protocol } from 'puppeteer-core'
import type { EngineDownload } from '../../protocol/engine_downloads.ts'
import { growingFile, isEncoded, validatorOf } from '../../protocol/engine_downloads.ts'
import type { FileOfExtension } from '../../protocol/extension_runtime.ts'
import type { KeptFileProgress, OfferedFile, SavedFile } from '../../protocol/page_files.ts'
import { pageViewEvents } from '../../protocol/page_views.ts'
import type { DocumentAnswer } from './frames.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

type Begin = Protocol.Browser.DownloadWillBeginEvent
type Progress = Protocol.Browser.DownloadProgressEvent

interface Saving extends Begin {
  readonly file: string
  /** None for an extension's own page. */
  readonly view: LiveView | undefined
  /** Absent for a file that no server has sent, such as a `blob:`. */
  readonly answer: DocumentAnswer | undefined
  /** The first of its progress: only then the size is known. */
  readonly isUnderWay: PromiseWithResolvers<Progress>
  readonly isOver: PromiseWithResolvers<boolean>
  isTaken: boolean
  /** Resolves with the next news of it. */
  news: PromiseWithResolvers<void>
}

interface PageDownloadsOptions {
  readonly engine: CDPSession
  readonly folder: string
  readonly viewOfFrame: (frameId: string) => LiveView | undefined
  /** Whose own page the frame shows. */
  readonly extensionOfFrame: (frameId: string) => Promise<string | undefined>
  readonly offerOfExtension: (offered: FileOfExtension) => void
  readonly tellCore: (news: EngineDownload) => void
  /** Of files that the window has taken for itself. */
  readonly tellWindow: (progress: KeptFileProgress) => void
}

/** How long the engine may take from the permission to the file. */
const beginsWithinMs = 10_000
const rememberedFiles = 100

/** A page's own name for its file counts like that of a server. */
function dispositionOf(name: string): string {
  return `attachment; filename*=UTF-8''${encodeURIComponent(name.toWellFormed()).replaceAll("'", '%27')}`
}

/** The files that pages give. The engine saves each with the one request that the page has made. */
export class PageDownloads {
  readonly #options: PageDownloadsOptions
  readonly #saving = new Map<string, Saving>()
  /** The latest by their files, also those that are over. */
  readonly #recent = new Map<string, Saving>()
  readonly #waiting = new Set<{
    readonly view: LiveView
    readonly url: string
    begin(saving: Saving): void
  }>()
  /** Until somebody wants the file, its page may have gone on to others. */
  readonly #offers = new WeakMap<LiveView, Map<string, DocumentAnswer>>()
  /** Whole files that a feature has taken for itself; of private pages they go with the last of them. */
  readonly #kept = new Map<string, LiveView>()

  constructor(options: PageDownloadsOptions) {
    this.#options = options
  }

  async start(): Promise<void> {
    const { engine, folder, viewOfFrame } = this.#options
    engine.on('Browser.downloadWillBegin', (begin) => {
      const view = viewOfFrame(begin.frameId)
      if (view) this.#begin(view, begin)
      else this.#beginOutsideViews(begin).catch(ignoreIfGone)
    })
    engine.on('Browser.downloadProgress', (progress) => this.#onProgress(progress))
    await engine.send('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath: folder,
      eventsEnabled: true,
    })
  }

  /** What is known before the engine may save it. Only a server that has answered already can wait. */
  describe(view: LiveView, url: string): OfferedFile {
    const known = view.frames.takeAnswerFrom(url)
    const begun = this.#begunFrom(view, url)?.answer
    // What a frame has been given to show may still be known then, and waits for nobody.
    const isFromViewer = (known ?? begun)?.isFramed !== false && view.frames.isSavedFromViewer(url)
    const waiting = isFromViewer ? undefined : known
    if (waiting) this.#offersOf(view).set(url, waiting)
    else this.#offersOf(view).delete(url)
    const answer = waiting ?? begun
    // What has come as a document was asked for in another way this time.
    const nameOfLink = answer ? undefined : view.frames.suggestedName(url)
    const name = nameOfLink || undefined
    return {
      canWait: waiting !== undefined,
      isFramed: waiting?.isFramed === true,
      isFromViewer,
      isOnlyToSave: nameOfLink !== undefined,
      isWanted: view.frames.isTouched || view.loads.hasAskedFor(url),
      wish: view.frames.takeWishFor(url),
      isRepeatable: (answer?.method ?? 'GET') === 'GET',
      request: {
        contentDisposition: answer?.headers.disposition ?? (name && dispositionOf(name)),
        contentLength: answer?.headers.length ?? -1,
        mimeType: answer?.headers.mimeType,
        suggestedFilename: name,
        textEncodingName: answer?.headers.charset,
        url,
        userAgent: view.settings.userAgent,
      },
    }
  }

  /** Resolves when the engine is saving it; with nothing when it doesn't come to that. */
  async take(view: LiveView, url: string): Promise<SavedFile | undefined> {
    const saving = await this.#nextOf(view, url)
    if (!saving) return undefined
    const { totalBytes } = await saving.isUnderWay.promise
    return { file: saving.file, name: saving.suggestedFilename, totalBytes: totalBytes || -1 }
  }

  /** Its first bytes, as soon as they are there; fewer when it has no more. */
  async readBeginning(file: string, length: number): Promise<Uint8Array> {
    const saving = this.#recent.get(file)
    let isOver = false
    void saving?.isOver.promise.then(() => {
      isOver = true
    })
    for (;;) {
      const wasOver = isOver
      const bytes = (await firstBytes(growingFile(file), length)) ?? (await firstBytes(file, length))
      if (bytes?.length === length || wasOver || !saving) return bytes ?? new Uint8Array()
      await Promise.race([saving.news.promise, saving.isOver.promise])
    }
  }

  /** For a feature that wants it for itself: false when it has not come whole. */
  async keep(file: string): Promise<boolean> {
    const saving = this.#recent.get(file)
    if (!saving?.view) return false
    this.#kept.set(file, saving.view)
    this.#options.tellCore({ file, state: 'kept', receivedBytes: 0 })
    return saving.isOver.promise
  }

  /** The same for what the engine has had all along. */
  async keepCopy(view: LiveView, bytes: Uint8Array): Promise<SavedFile> {
    const { folder } = this.#options
    const file = join(folder, crypto.randomUUID())
    this.#kept.set(file, view)
    await mkdir(folder, { recursive: true, mode: 0o700 })
    await writeFile(file, bytes)
    return { file, name: '', totalBytes: bytes.length }
  }

  isKept(file: string): boolean {
    return this.#kept.has(file)
  }

  /** Nobody wants it, or nobody any more. */
  async drop(file: string): Promise<void> {
    this.stop(file)
    const isWhole = await this.#recent.get(file)?.isOver.promise
    if (this.#kept.delete(file) || isWhole) await rm(file, { force: true })
  }

  /** What has come until then goes, unless it is whole. */
  stop(file: string): void {
    const saving = this.#recent.get(file)
    if (saving) this.#cancel(saving.guid)
  }

  /** What is being saved comes to its end without the page. */
  forgetView(others: Iterable<LiveView>): void {
    if ([...others].some(({ settings }) => settings.current.incognito)) return
    for (const [file, { settings }] of this.#kept) {
      if (!settings.current.incognito) continue
      this.#kept.delete(file)
      void rm(file, { force: true })
    }
  }

  /** The browser ends, at times without waiting for anything. */
  end(): void {
    for (const file of this.#kept.keys()) rmSync(file, { force: true })
  }

  /** It is on its way before the engine says who gives it. */
  async #beginOutsideViews(begin: Begin): Promise<void> {
    const { extensionOfFrame, offerOfExtension } = this.#options
    const { file, url, suggestedFilename: name, isUnderWay } = this.#note(begin, undefined, undefined)
    const id = await extensionOfFrame(begin.frameId)
    if (id === undefined) return this.drop(file)
    const { totalBytes } = await isUnderWay.promise
    offerOfExtension({ id, url, saved: { file, name, totalBytes: totalBytes || -1 } })
  }

  #note(begin: Begin, view: Saving['view'], answer: Saving['answer']): Saving {
    const saving: Saving = {
      ...begin,
      view,
      answer,
      file: join(this.#options.folder, begin.guid),
      isUnderWay: Promise.withResolvers(),
      isOver: Promise.withResolvers(),
      isTaken: false,
      news: Promise.withResolvers(),
    }
    this.#saving.set(begin.guid, saving)
    this.#recent.set(saving.file, saving)
    const [oldest] = this.#recent.keys()
    if (this.#recent.size > rememberedFiles && oldest !== undefined) this.#recent.delete(oldest)
    return saving
  }

  #begin(view: LiveView, begin: Begin): void {
    const offers = this.#offersOf(view)
    const offered = offers.get(begin.url)
    const saving = this.#note(begin, view, offered ?? view.frames.takeAnswerFrom(begin.url))
    offers.delete(begin.url)
    const waiting = [...this.#waiting].filter((each) => each.view === view)
    // Only what no server had answered yet can have been led on to another address.
    const taker = waiting.find(({ url }) => url === begin.url) ?? (offered ? undefined : waiting[0])
    if (taker) {
      taker.begin(saving)
      return
    }
    view.tell(pageViewEvents.fileBegun, { url: begin.url })
    setTimeout(() => saving.isTaken || void this.drop(saving.file), beginsWithinMs).unref()
  }

  #nextOf(view: LiveView, url: string): Promise<Saving | undefined> {
    // A small one may even be whole by now.
    const begun = this.#begunFrom(view, url)
    if (begun) {
      begun.isTaken = true
      return Promise.resolve(begun)
    }
    return new Promise((resolve) => {
      const end = (saving?: Saving) => {
        clearTimeout(tooLate)
        this.#waiting.delete(taker)
        if (saving) saving.isTaken = true
        resolve(saving)
      }
      const taker = { view, url, begin: end }
      const tooLate = setTimeout(end, beginsWithinMs)
      this.#waiting.add(taker)
    })
  }

  #begunFrom(view: LiveView, url: string): Saving | undefined {
    return this.#recent.values().find((each) => each.view === view && !each.isTaken && each.url === url)
  }

  #offersOf(view: LiveView): Map<string, DocumentAnswer> {
    const known = this.#offers.get(view) ?? new Map<string, DocumentAnswer>()
    this.#offers.set(view, known)
    return known
  }

  #cancel(guid: string): void {
    this.#options.engine.send('Browser.cancelDownload', { guid }).catch(ignoreIfGone)
  }

  #onProgress(progress: Progress): void {
    const { guid, state, receivedBytes, totalBytes } = progress
    const saving = this.#saving.get(guid)
    if (!saving) return
    const { answer, url, file } = saving
    saving.isUnderWay.resolve(progress)
    saving.news.resolve()
    saving.news = Promise.withResolvers()
    const isRepeatable = /^https?:/.test(url) && (answer?.method ?? 'GET') === 'GET'
    if (this.#kept.has(file)) {
      this.#options.tellWindow({ file, receivedBytes, totalBytes: totalBytes || -1 })
    } else {
      this.#options.tellCore({
        file,
        state,
        receivedBytes,
        ...(totalBytes > 0 && !(answer && isEncoded(answer.headers.all)) && { totalBytes }),
        ...(isRepeatable && { source: { validator: answer && validatorOf(answer.headers.all) } }),
      })
    }
    if (state === 'inProgress') return
    this.#saving.delete(guid)
    saving.isOver.resolve(state === 'completed')
  }
}

/** None while there is no such file. */
async function firstBytes(path: string, length: number): Promise<Uint8Array | undefined> {
  try {
    await using file = await open(path)
    const { buffer, bytesRead } = await file.read(new Uint8Array(length), 0, length, 0)
    return buffer.subarray(0, bytesRead)
  } catch {
    return undefined
  }
}
