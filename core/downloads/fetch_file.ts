import { once } from 'node:events'
import { createWriteStream } from 'node:fs'
import { stat, truncate } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { pipeline, type Readable } from 'node:stream'
import { finished } from 'node:stream/promises'
import { decoderOf } from '../../network/send.ts'
import { isEncoded, validatorOf } from '../../protocol/engine_downloads.ts'
import { DownloadFailedError, failureOfStatus } from './download_failure.ts'
import { type FileRequest, openFile } from './open_file.ts'

export interface FetchProgress {
  receivedBytes: number
  totalBytes: number | undefined
  /** Of the version that is being received. */
  validator: string | undefined
  /** What the server says of the file. */
  told?: { readonly contentDisposition?: string | undefined; readonly mimeType?: string | undefined }
}

export interface FetchFileRequest extends Omit<FileRequest, 'from'> {
  readonly mimeType: string | undefined
  readonly begunAtMs: number
}

/** Small pieces cost half of the speed. */
const pieceBytes = 4 * 1024 * 1024

/**
 * Brings a file, or what is missing of it. What is there already stays only when the server still has the very same
 * version; `progress` tells how far it is.
 */
export async function fetchFile(
  request: FetchFileRequest,
  file: string,
  progress: FetchProgress,
  onAnswer: () => void,
): Promise<void> {
  const there = (await stat(file).catch(() => undefined))?.size ?? 0
  const { validator, totalBytes: wanted } = progress
  const canGoOn = there > 0 && (validator !== undefined || wanted !== undefined)
  const response = await openFile(canGoOn ? { ...request, from: { bytes: there, validator } } : request)
  const status = response.statusCode ?? 0
  const isRest =
    status === 206 &&
    startOfRange(response) === there &&
    (validator === undefined
      ? isUnchanged(response, request.begunAtMs) && wholeLength(response, there) === wanted
      : isVersion(response, validator)) &&
    !isEncoded(response.headers)
  if (there > 0 && (status === 416 || (status === 206 && !isRest))) {
    response.destroy()
    await truncate(file)
    progress.validator = undefined
    return fetchFile(request, file, progress, onAnswer)
  }
  if (status !== 200 && !isRest) {
    response.destroy()
    throw new DownloadFailedError(failureOfStatus(status))
  }
  if (isOtherPage(response, request.mimeType)) {
    response.destroy()
    throw new DownloadFailedError('signInNeeded')
  }
  progress.receivedBytes = isRest ? there : 0
  progress.totalBytes = isEncoded(response.headers)
    ? undefined
    : wholeLength(response, progress.receivedBytes)
  progress.validator = validatorOf(response.headers)
  const { 'content-disposition': contentDisposition, 'content-type': mimeType } = response.headers
  progress.told = { contentDisposition, mimeType }
  onAnswer()
  const target = createWriteStream(file, { flags: isRest ? 'a' : 'w', highWaterMark: pieceBytes })
  const written = finished(target)
  written.catch(() => response.destroy())
  try {
    for await (const chunk of decoded(response) as AsyncIterable<Buffer>) {
      progress.receivedBytes += chunk.length
      if (!target.write(chunk)) await Promise.race([once(target, 'drain'), written])
    }
  } finally {
    // Also what came before a line broke is kept.
    target.end()
    await written
  }
  // Without a length of its own, an answer that was cut off ends like a whole one.
  const { totalBytes = progress.receivedBytes } = progress
  if (progress.receivedBytes !== totalBytes) throw new DownloadFailedError('network')
}

/** Some servers compress, though they were asked not to. */
function decoded(response: IncomingMessage): Readable {
  if (!isEncoded(response.headers)) return response
  const decoder = decoderOf(response)
  if (!decoder) throw new DownloadFailedError('refused')
  // Its own end, or error, is that of the file.
  pipeline(response, decoder, () => {})
  return decoder
}

/** Whose session is over gets a page to sign in on, in place of the file. */
function isOtherPage({ headers }: IncomingMessage, wanted: string | undefined): boolean {
  const isPage = /^text\/html\b/i.test(headers['content-type'] ?? '')
  const isFile = headers['content-disposition'] !== undefined
  return isPage && !isFile && wanted !== undefined && !/html|\*\/\*/i.test(wanted)
}

/** Some servers give the rest of whatever they have now. */
function isVersion({ headers }: IncomingMessage, validator: string): boolean {
  const told = validator.startsWith('"') ? headers.etag : headers['last-modified']
  return told === undefined || told === validator
}

/** The engine doesn't show us every answer. What was last changed before the download began is still the same file. */
function isUnchanged({ headers }: IncomingMessage, begunAtMs: number): boolean {
  const { date = '', 'last-modified': modified = '' } = headers
  // By the server's clock, which may be another than ours.
  return Date.parse(date) - Date.parse(modified) >= Date.now() - begunAtMs + 60_000
}

/** Of the file, also when only its rest comes. */
function wholeLength({ headers }: IncomingMessage, from: number): number | undefined {
  const whole = /\/(\d+)$/.exec(headers['content-range'] ?? '')?.[1]
  const length = headers['content-length']
  if (whole !== undefined) return Number(whole)
  return length === undefined ? undefined : from + Number(length)
}

function startOfRange({ headers }: IncomingMessage): number {
  return Number(/^bytes (\d+)-/.exec(headers['content-range'] ?? '')?.[1] ?? -1)
}
