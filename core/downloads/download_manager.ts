import { readdirSync, rmSync } from 'node:fs'
import { copyFile, link, mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { cleanFileName, nameByAnswer } from '../../protocol/download_name.ts'
import type {
  DownloadCookie,
  DownloadCreateRequest,
  DownloadFailure,
  DownloadItem,
  DownloadKind,
  DownloadSummary,
} from '../../protocol/downloads.ts'
import { type DownloadWish, type EngineDownload, growingFile } from '../../protocol/engine_downloads.ts'
import { findDownloads } from '../../protocol/find_downloads.ts'
import type { WritableDb } from '../runtime/database.ts'
import { DownloadFailedError, failureOf } from './download_failure.ts'
import { activeStates, type Download, DownloadRecords } from './download_records.ts'
import { fetchFileAside } from './fetch_aside.ts'
import type { FetchProgress } from './fetch_file.ts'
import { deletePlacedFile, placeFile } from './place_file.ts'
import { kindOf, summarize } from './summarize.ts'

interface DownloadManagerOptions {
  readonly db: () => WritableDb
  /** Holds what is there of files that are not whole yet. It lies in the folder that they go to. */
  readonly partFolder: string
  readonly tellHost: (wish: DownloadWish) => void
}

export interface DownloadLimits {
  readonly isPrivate?: boolean
  readonly localHosts?: readonly string[] | undefined
}

/** A file on its way, by the engine or by us. */
interface Transfer {
  readonly progress: FetchProgress
  readonly engineFile?: string
  readonly isByPerson: boolean
  /** Resolves when nothing more is written. The engine may have come to the end first. */
  readonly stop: () => Promise<'completed' | undefined>
}

/** So many are fetched at once; others wait. What scripts fetch takes no place of what the person has chosen. */
const mostFetched = 6
/** A line that breaks again without a byte in between is not tried for ever. */
const triesWithoutNews = 3
const pauseBeforeTryMs = 1000
const mostUnclaimed = 100

/**
 * Whatever the person has downloaded. A page's file is first written by the engine, which has made the request; what
 * the engine can't finish goes on here, from the byte at which it stopped.
 */
export class DownloadManager {
  readonly #options: DownloadManagerOptions
  readonly #records: DownloadRecords
  readonly #transfers = new Map<string, Transfer>()
  /** Those that wait for their turn, and whether the person has chosen them. */
  readonly #queue = new Map<string, boolean>()
  /** Of files that nobody has asked for yet. */
  readonly #engineNews = new Map<string, EngineDownload>()
  readonly #stoppedFiles = new Map<string, (state: EngineDownload['state']) => void>()
  readonly #cookies = new Map<string, readonly DownloadCookie[]>()
  /** Whole files on their way to the person's folder. */
  readonly #placed = new Set<string>()
  /** Downloads of a private session that is over. */
  readonly #toForget = new Set<string>()
  readonly #startedAtMs = Date.now() - process.uptime() * 1000
  #isEnding = false
  #ready: Promise<void> | undefined

  constructor(options: DownloadManagerOptions) {
    this.#options = options
    this.#records = new DownloadRecords(options.db)
  }

  /** What was running when the browser ended is paused, and what belongs to nobody is deleted. Once. */
  begin(): Promise<void> {
    this.#ready ??= this.#settleEarlier().catch((error) => {
      this.#ready = undefined
      throw error
    })
    return this.#ready
  }

  async create(
    request: DownloadCreateRequest,
    { isPrivate = false, localHosts }: DownloadLimits,
  ): Promise<Download> {
    const { contentSource, options, url } = request
    const engineFile = contentSource?.tag === 'file' ? contentSource.field0 : undefined
    const saving = engineFile === undefined ? undefined : this.#engineNews.get(engineFile)
    const { cookies, ...kept } = options
    const download: Download = {
      id: crypto.randomUUID(),
      url: contentSource ? withoutContent(url) : url,
      fileName: cleanFileName(request.fileName),
      mimeType: request.mimeType ?? null,
      totalBytes: saving?.totalBytes ?? request.expectedBytes ?? null,
      receivedBytes: 0,
      state: saving ? 'inProgress' : 'queued',
      startedAtMs: Date.now(),
      endedAtMs: null,
      error: null,
      folder: request.baseDownloadDir,
      localPath: null,
      fileStamp: null,
      validator: saving?.source?.validator ?? null,
      isRepeatable: (saving ? saving.source !== undefined : !contentSource && /^https?:/.test(url)) ? 1 : 0,
      request: { ...kept, localHosts },
    }
    this.#records.add(download, isPrivate)
    this.#cookies.set(download.id, cookies)
    if (saving) this.#followEngine(download.id, saving)
    else if (contentSource) await this.#store(download.id, contentSource)
    else this.#queueUp(download.id)
    return this.#known(download.id)
  }

  get(id: string): Download | undefined {
    const download = this.#records.get(id)
    return download && this.#withProgress(download)
  }

  list(limit: number): Download[] {
    return this.#records.list(limit).map((download) => this.#withProgress(download))
  }

  items(limit: number, words: string, kind?: DownloadKind): DownloadItem[] {
    const found =
      words === '' && kind === undefined ? this.#records.list(limit) : this.#find(limit, words, kind)
    const isPrivate = new Set(this.#records.privateIds())
    return found.map((download) => ({
      ...itemOf(this.#withProgress(download)),
      isPrivate: isPrivate.has(download.id),
    }))
  }

  #find(limit: number, words: string, kind?: DownloadKind): Download[] {
    const outlines = this.#records.outlines()
    const ofKind = kind === undefined ? outlines : outlines.filter((outline) => kindOf(outline) === kind)
    return this.#records.first(limit, findDownloads(ofKind, words))
  }

  summary(words: string): DownloadSummary {
    const { newestId, ...summary } = summarize(this.#records.outlines(), words)
    const newest = newestId === undefined ? undefined : this.get(newestId)
    const isPrivate = newest !== undefined && this.#records.privateIds().includes(newest.id)
    return { ...summary, newestCompleted: newest && { ...itemOf(newest), isPrivate } }
  }

  setCookies(id: string, cookies: readonly DownloadCookie[]): void {
    this.#cookies.set(id, cookies)
  }

  async pause(id: string): Promise<Download> {
    const { state, isRepeatable } = this.#known(id)
    if (state !== 'inProgress' && state !== 'queued') return this.#known(id)
    if (!isRepeatable) throw new DownloadFailedError('onlyFromPage')
    await this.#stop(id)
    // It may have arrived in this very moment.
    if (activeStates.includes(this.#known(id).state)) {
      this.#records.change(id, { state: 'paused', receivedBytes: await this.#partBytes(id) })
    }
    return this.#known(id)
  }

  /** Goes on with a paused download; begins a failed or canceled one again, with what is still there of it. */
  async resume(id: string): Promise<Download> {
    const { state, isRepeatable } = this.#known(id)
    if (state === 'inProgress' || state === 'queued' || state === 'completed') return this.#known(id)
    if (!isRepeatable) throw new DownloadFailedError('onlyFromPage')
    this.#records.change(id, { state: 'queued', error: null, endedAtMs: null })
    this.#queueUp(id)
    return this.#known(id)
  }

  async cancel(id: string): Promise<Download> {
    if (!activeStates.includes(this.#known(id).state)) return this.#known(id)
    await this.#stop(id)
    if (activeStates.includes(this.#known(id).state)) {
      this.#records.change(id, {
        state: 'canceled',
        endedAtMs: Date.now(),
        receivedBytes: 0,
        validator: null,
      })
      await rm(this.#partOf(id), { force: true })
    }
    return this.#known(id)
  }

  /** With the file, if it is still the one that was downloaded. */
  async delete(id: string): Promise<boolean> {
    const download = this.#records.get(id)
    if (!download) return false
    await this.#stop(id)
    const { localPath, fileStamp } = this.#known(id)
    if (localPath && fileStamp) {
      await deletePlacedFile(localPath, fileStamp)
      this.#options.tellHost({ openable: localPath, isThere: false })
    }
    await rm(this.#partOf(id), { force: true })
    this.#records.delete(id)
    return true
  }

  async clearEnded(): Promise<number> {
    let left = 0
    for (const { id, state } of this.#records.all()) {
      if (activeStates.includes(state)) continue
      if (!(await this.delete(id).catch(() => false))) left++
    }
    return left
  }

  /** What is still running is finished first. */
  async forgetPrivate(): Promise<void> {
    for (const id of this.#records.privateIds()) {
      const { state } = this.#known(id)
      if (state === 'inProgress' || state === 'queued') this.#toForget.add(id)
      else await this.#forget(id)
    }
  }

  async #forget(id: string): Promise<void> {
    await rm(this.#partOf(id), { force: true })
    this.#records.delete(id)
    this.#cookies.delete(id)
  }

  /** The engine tells of every file that it saves, also of those that nobody has asked for yet. */
  noteEngine(news: EngineDownload): void {
    const { file, state } = news
    if (state === 'kept') return void this.#engineNews.delete(file)
    const noteStopped = this.#stoppedFiles.get(file)
    if (noteStopped) {
      if (state !== 'inProgress') noteStopped(state)
      return
    }
    const [id] = this.#transfers.entries().find(([, { engineFile }]) => engineFile === file) ?? []
    if (id !== undefined) {
      this.#followEngine(id, news)
      return
    }
    if (state === 'canceled') void dropRemains(file)
    this.#engineNews.delete(file)
    this.#engineNews.set(file, news)
    const [oldest] = this.#engineNews.keys()
    if (this.#engineNews.size > mostUnclaimed && oldest !== undefined) this.#engineNews.delete(oldest)
  }

  /** The browser closes. What the engine breaks off from now on is no failure. */
  end(): void {
    this.#isEnding = true
    for (const { engineFile, stop } of this.#transfers.values()) if (!engineFile) void stop()
  }

  /** The engine has ended. What nobody has asked for until now goes, and so does the rest of what was private. */
  close(): void {
    this.end()
    const { partFolder } = this.#options
    try {
      const files = readdirSync(partFolder)
      if (files.length === 0) return
      const isPrivate = new Set(this.#records.privateIds())
      const owned = this.#records
        .all()
        .filter(
          ({ id, state, isRepeatable }) =>
            !isPrivate.has(id) && (isRepeatable || activeStates.includes(state)),
        )
      const kept = new Set([...this.#placed, ...owned.map(({ id }) => this.#partOf(id))])
      for (const file of files.map((name) => join(partFolder, name)))
        if (!kept.has(file)) rmSync(file, { force: true, recursive: true })
    } catch {
      // There is none, or nobody knows any more whose they are: the next start tidies up.
    }
  }

  #followEngine(id: string, { file, state, receivedBytes, totalBytes }: EngineDownload): void {
    const known = this.#transfers.get(id)
    const progress = known?.progress ?? { receivedBytes: 0, totalBytes: undefined, validator: undefined }
    progress.receivedBytes = receivedBytes
    progress.totalBytes = totalBytes
    if (!known) {
      this.#engineNews.delete(file)
      this.#transfers.set(id, {
        progress,
        engineFile: file,
        isByPerson: true,
        stop: () => this.#stopEngine(id, file),
      })
    }
    if (state === 'inProgress') return void this.#keepPart(id, file)
    this.#transfers.delete(id)
    if (this.#isEnding && state === 'canceled') return
    void this.#conclude(id, async () => {
      if (state === 'completed') return this.#finish(id, file)
      await this.#keepPart(id, file)
      await dropRemains(file)
      // The engine doesn't say why. What lies with the server shows when we go on.
      const failure = await this.#likelyFailure()
      if (failure !== 'network' || !this.#known(id).isRepeatable) throw new DownloadFailedError(failure)
      this.#queueUp(id)
    })
  }

  async #stopEngine(id: string, file: string): Promise<'completed' | undefined> {
    await this.#keepPart(id, file)
    const stopped = Promise.withResolvers<EngineDownload['state']>()
    this.#stoppedFiles.set(file, stopped.resolve)
    this.#options.tellHost({ stopSaving: file })
    const state = await stopped.promise
    this.#stoppedFiles.delete(file)
    if (state !== 'completed') return undefined
    await rename(file, this.#partOf(id))
    return state
  }

  /** The engine deletes what it has when it is stopped, but not under another name. */
  async #keepPart(id: string, file: string): Promise<void> {
    await link(growingFile(file), this.#partOf(id)).catch(() => {})
  }

  async #likelyFailure(): Promise<DownloadFailure> {
    const probe = join(this.#options.partFolder, 'probe')
    try {
      await writeFile(probe, new Uint8Array(65_536))
      return 'network'
    } catch (error) {
      return failureOf(error)
    } finally {
      await rm(probe, { force: true }).catch(() => {})
    }
  }

  #queueUp(id: string): void {
    this.#queue.set(id, this.#isByPerson(id))
    this.#fetchNext()
  }

  #isByPerson(id: string): boolean {
    return this.#known(id).request.localHosts === undefined
  }

  #fetchNext(): void {
    if (this.#isEnding) return
    const fetched = [...this.#transfers.values()].filter(({ engineFile }) => engineFile === undefined)
    for (const isByPerson of [true, false]) {
      const free = mostFetched - fetched.filter((each) => each.isByPerson === isByPerson).length
      const next = [...this.#queue]
        .filter(([, isTheirs]) => isTheirs === isByPerson)
        .slice(0, Math.max(free, 0))
      for (const [id] of next) {
        this.#queue.delete(id)
        void this.#conclude(id, () => this.#fetch(id))
      }
    }
  }

  async #fetch(id: string): Promise<void> {
    const { url, mimeType, request, validator, totalBytes, receivedBytes, startedAtMs } = this.#known(id)
    const abort = new AbortController()
    const progress: FetchProgress = {
      receivedBytes,
      totalBytes: totalBytes ?? undefined,
      validator: validator ?? undefined,
    }
    const isOver = Promise.withResolvers<void>()
    const stop = async () => {
      abort.abort()
      await isOver.promise
      return undefined
    }
    this.#transfers.set(id, { progress, isByPerson: this.#isByPerson(id), stop })
    this.#records.change(id, { state: 'inProgress' })
    const part = this.#partOf(id)
    const onAnswer = () => {
      const { totalBytes = null, validator = null, told } = progress
      const { fileName, mimeType, url } = this.#known(id)
      // It was asked for by its address alone.
      const isNamedByAnswer = told && mimeType?.endsWith('/*')
      const named = isNamedByAnswer && {
        fileName: nameByAnswer(fileName, { url, contentLength: -1, ...told }),
        mimeType: told.mimeType ?? null,
      }
      this.#records.change(id, { totalBytes, validator, ...named })
    }
    try {
      await this.#makePartFolder(id)
      for (let tries = 1, reached = -1; ; ) {
        try {
          const cookies = this.#cookies.get(id) ?? []
          const file = {
            url,
            mimeType: mimeType ?? undefined,
            begunAtMs: startedAtMs,
            options: request,
            cookies,
            signal: abort.signal,
          }
          await fetchFileAside(file, part, progress, onAnswer)
          break
        } catch (error) {
          if (abort.signal.aborted) return
          if (progress.receivedBytes > reached) tries = 1
          reached = progress.receivedBytes
          // Only what can go on where it stopped is worth another try.
          if (failureOf(error) !== 'network' || !progress.validator || tries++ >= triesWithoutNews)
            throw error
          await setTimeout(pauseBeforeTryMs, undefined, { signal: abort.signal }).catch(() => {})
        }
      }
      await this.#finish(id, part)
    } finally {
      this.#transfers.delete(id)
      isOver.resolve()
      this.#fetchNext()
    }
  }

  /** Runs the end of a download; what goes wrong is its failure. */
  async #conclude(id: string, work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } catch (error) {
      const receivedBytes = await this.#partBytes(id)
      const failed = {
        state: 'failed',
        error: failureOf(error),
        endedAtMs: Date.now(),
        receivedBytes,
      } as const
      if (this.#records.change(id, failed)?.isRepeatable === 0) await rm(this.#partOf(id), { force: true })
    }
    if (this.#toForget.has(id) && !activeStates.includes(this.#records.get(id)?.state ?? 'canceled')) {
      this.#toForget.delete(id)
      await this.#forget(id)
    }
  }

  async #finish(id: string, file: string): Promise<void> {
    const { folder, fileName } = this.#known(id)
    this.#placed.add(file)
    const { path, stamp, size } = await placeFile(file, folder, fileName).finally(() =>
      this.#placed.delete(file),
    )
    await rm(this.#partOf(id), { force: true })
    this.#cookies.delete(id)
    const isKept = this.#records.change(id, {
      state: 'completed',
      fileName: basename(path),
      localPath: path,
      fileStamp: stamp,
      endedAtMs: Date.now(),
      receivedBytes: size,
      totalBytes: size,
    })
    if (isKept) this.#options.tellHost({ openable: path, isThere: true })
  }

  /** What the window already has. */
  async #store(id: string, source: NonNullable<DownloadCreateRequest['contentSource']>): Promise<void> {
    await this.#conclude(id, async () => {
      await this.#makePartFolder(id)
      const part = this.#partOf(id)
      if (source.tag === 'bytes') await writeFile(part, source.field0)
      else await copyFile(source.field0, part)
      await this.#finish(id, part)
    })
  }

  /** Afterwards it may have arrived all the same. */
  async #stop(id: string): Promise<void> {
    this.#queue.delete(id)
    const transfer = this.#transfers.get(id)
    if (!transfer) return
    if (transfer.engineFile) this.#transfers.delete(id)
    if ((await transfer.stop()) === 'completed')
      await this.#conclude(id, () => this.#finish(id, this.#partOf(id)))
  }

  async #makePartFolder(id: string): Promise<void> {
    const { folder } = this.#known(id)
    const { partFolder } = this.#options
    // A missing folder may be on a disk that is not there: nobody would find the file.
    await stat(folder)
    await mkdir(partFolder, { recursive: true, mode: 0o700 })
  }

  #partOf(id: string): string {
    return join(this.#options.partFolder, `${id}.part`)
  }

  async #partBytes(id: string): Promise<number> {
    return (await stat(this.#partOf(id)).catch(() => undefined))?.size ?? 0
  }

  #known(id: string): Download {
    const download = this.get(id)
    if (!download) throw new UnknownDownloadError(id)
    return download
  }

  #withProgress(download: Download): Download {
    const progress = this.#transfers.get(download.id)?.progress
    if (!progress) return download
    const { receivedBytes, totalBytes = download.totalBytes } = progress
    // What is unpacked on its way is more than the server has told.
    const isTrue = totalBytes !== null && totalBytes >= receivedBytes
    return { ...download, receivedBytes, totalBytes: isTrue ? totalBytes : null }
  }

  async #settleEarlier(): Promise<void> {
    const owned = new Set<string>()
    for (const { id, state, localPath, isRepeatable, totalBytes } of this.#records.all()) {
      if (localPath) this.#options.tellHost({ openable: localPath, isThere: true })
      if (state === 'inProgress' || state === 'queued') {
        const receivedBytes = await this.#partBytes(id)
        if (receivedBytes > 0 && receivedBytes === totalBytes) {
          await this.#conclude(id, () => this.#finish(id, this.#partOf(id)))
        } else if (isRepeatable) this.#records.change(id, { state: 'paused', receivedBytes })
        else this.#records.change(id, { state: 'failed', error: 'onlyFromPage', endedAtMs: Date.now() })
      }
      if (isRepeatable) owned.add(`${id}.part`)
    }
    const { partFolder } = this.#options
    for (const name of await readdir(partFolder).catch(() => [])) {
      const file = join(partFolder, name)
      const { mtimeMs = 0 } = (await stat(file).catch(() => undefined)) ?? {}
      // What is younger than the browser may still be coming.
      if (!owned.has(name) && mtimeMs < this.#startedAtMs) await rm(file, { force: true, recursive: true })
    }
  }
}

/** After a broken line the engine leaves what it has. */
async function dropRemains(file: string): Promise<void> {
  await rm(growingFile(file), { force: true }).catch(() => {})
}

export class UnknownDownloadError extends Error {}

export function itemOf(download: Download): Omit<DownloadItem, 'isPrivate'> {
  const { mimeType, totalBytes, endedAtMs, error, localPath, isRepeatable, ...rest } = download
  return {
    ...rest,
    mimeType: mimeType ?? undefined,
    totalBytes: totalBytes ?? undefined,
    endedAtMs: endedAtMs ?? undefined,
    error: error ?? undefined,
    localPath: localPath ?? undefined,
    isRepeatable: isRepeatable === 1,
  }
}

/** Such an address is the file itself, which is stored already, and it would be in every list. */
function withoutContent(url: string): string {
  return /^data:/i.test(url) ? url.slice(0, url.indexOf(',') + 1) : url
}
