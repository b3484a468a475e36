import { rmSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { CDPSession, Protocol } from 'puppeteer-core'
import { pageViewQuestions } from '../../protocol/page_views.ts'
import type { DownloadStartRequest } from '../../protocol/web_view/web_view.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

type Begin = Protocol.Browser.DownloadWillBeginEvent
type Progress = Protocol.Browser.DownloadProgressEvent

interface Download extends Begin {
  readonly view: LiveView
}

/**
 * What pages give to be saved. The window fetches most of it itself. What only the page can give, or what answers to
 * a form, the engine puts into a file first.
 */
export class PageDownloads {
  readonly #engine: CDPSession
  readonly #folder: string
  readonly #viewOfFrame: (frameId: string) => LiveView | undefined
  readonly #begun = new Map<string, Download>()
  readonly #privateFiles = new Set<string>()

  constructor(engine: CDPSession, folder: string, viewOfFrame: (frameId: string) => LiveView | undefined) {
    this.#engine = engine
    this.#folder = folder
    this.#viewOfFrame = viewOfFrame
  }

  async start(): Promise<void> {
    // Whatever an earlier run has left here belongs to nobody.
    await rm(this.#folder, { recursive: true, force: true })
    await mkdir(this.#folder, { recursive: true, mode: 0o700 })
    this.#engine.on('Browser.downloadWillBegin', (begin) => {
      const view = this.#viewOfFrame(begin.frameId)
      if (view) this.#begun.set(begin.guid, { ...begin, view })
      else this.#giveUp(begin.guid)
    })
    this.#engine.on('Browser.downloadProgress', (progress) => {
      this.#onProgress(progress).catch(ignoreIfGone)
    })
    await this.#engine.send('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath: this.#folder,
      eventsEnabled: true,
    })
  }

  /** What the window needs to fetch it, or nothing when the engine must. */
  describe(view: LiveView, url: string): DownloadStartRequest | undefined {
    const answer = view.frames.answerFrom(url)
    if (!/^https?:/.test(url) || (answer && answer.method !== 'GET')) return undefined
    return {
      contentDisposition: answer?.headers.disposition,
      contentLength: answer?.headers.length ?? -1,
      mimeType: answer?.headers.mimeType,
      suggestedFilename: view.frames.suggestedName(url),
      textEncodingName: answer?.headers.charset,
      url,
      userAgent: view.settings.userAgent,
    }
  }

  /** Nobody waits any more for what the view was still getting. What private views have got goes with the last of them. */
  forgetView(view: LiveView, others: Iterable<LiveView>): void {
    for (const [guid, download] of this.#begun) {
      if (download.view === view) this.#giveUp(guid)
    }
    if ([...others].some(({ settings }) => settings.current.incognito)) return
    for (const file of this.#privateFiles) void rm(file, { force: true })
    this.#privateFiles.clear()
  }

  /** The browser ends, at times without waiting for anything. */
  end(): void {
    rmSync(this.#folder, { recursive: true, force: true })
  }

  #giveUp(guid: string): void {
    this.#engine.send('Browser.cancelDownload', { guid }).catch(ignoreIfGone)
  }

  async #onProgress({ guid, state, receivedBytes }: Progress): Promise<void> {
    const download = this.#begun.get(guid)
    if (!download || state === 'inProgress') return
    this.#begun.delete(guid)
    const { view } = download
    const file = join(this.#folder, guid)
    if (view.settings.current.incognito) this.#privateFiles.add(file)
    const isTaken = state === 'completed' && (await this.#offer(view, download, file, receivedBytes))
    if (!isTaken) await rm(file, { force: true })
  }

  async #offer(
    view: LiveView,
    { url, suggestedFilename }: Begin,
    file: string,
    length: number,
  ): Promise<boolean> {
    const answer = view.frames.answerFrom(url)
    const taken = await view
      .ask(pageViewQuestions.onDownloadStartRequest, {
        contentDisposition: answer?.headers.disposition,
        contentLength: length,
        mimeType: answer?.headers.mimeType,
        sourceFilePath: file,
        suggestedFilename,
        textEncodingName: answer?.headers.charset,
        url,
        userAgent: view.settings.userAgent,
      })
      .catch(() => undefined)
    return taken?.handled ?? false
  }
}
