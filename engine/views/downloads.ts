import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { CDPSession, Protocol } from 'puppeteer-core'
import { pageViewQuestions } from '../../protocol/page_views.ts'
import type { DownloadStartRequest } from '../../protocol/web_view/web_view.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

type Begin = Protocol.Browser.DownloadWillBeginEvent
type Progress = Protocol.Browser.DownloadProgressEvent

/**
 * What pages give to be saved. The window fetches most of it itself. What only the page can give, or what answers to
 * a form, the engine puts into a file first.
 */
export class PageDownloads {
  readonly #engine: CDPSession
  readonly #folder: string
  readonly #viewOfFrame: (frameId: string) => LiveView | undefined
  readonly #begun = new Map<string, Begin>()

  constructor(engine: CDPSession, folder: string, viewOfFrame: (frameId: string) => LiveView | undefined) {
    this.#engine = engine
    this.#folder = folder
    this.#viewOfFrame = viewOfFrame
  }

  async start(): Promise<void> {
    // Whatever an earlier run has left here belongs to nobody.
    await rm(this.#folder, { recursive: true, force: true })
    await mkdir(this.#folder, { recursive: true, mode: 0o700 })
    this.#engine.on('Browser.downloadWillBegin', (begin) => void this.#begun.set(begin.guid, begin))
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

  async #onProgress({ guid, state, receivedBytes }: Progress): Promise<void> {
    const begin = this.#begun.get(guid)
    if (!begin || state === 'inProgress') return
    this.#begun.delete(guid)
    const file = join(this.#folder, guid)
    const view = this.#viewOfFrame(begin.frameId)
    const isTaken =
      state === 'completed' && view !== undefined && (await this.#offer(view, begin, file, receivedBytes))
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
