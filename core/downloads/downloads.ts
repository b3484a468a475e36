import * as calls from '../../protocol/downloads.ts'
import { DownloadError } from '../../protocol/errors.ts'
import { type AnyOperation, type ArgumentsOf, Handle, type ResultOf } from '../../protocol/wire/wire.ts'
import { fail } from '../runtime/answers.ts'
import type { Core } from '../runtime/core.ts'
import { DownloadFailedError } from './download_failure.ts'
import { type DownloadLimits, DownloadManager, itemOf, UnknownDownloadError } from './download_manager.ts'
import type { Download } from './download_records.ts'

const tidiesAfterMs = 5000

/** Files for the person: asked for, paused, continued, listed and deleted. */
export function answerDownloads(core: Core): DownloadManager {
  const { partFolder, tellHost } = core.options
  const manager = new DownloadManager({ db: core.db, partFolder, tellHost })
  // What was left behind may be private, and nobody may look at the downloads today.
  core.runLater('tidyDownloads', tidiesAfterMs, () => manager.begin())
  const answer = <O extends AnyOperation>(
    operation: O,
    handle: (args: ArgumentsOf<O>) => ResultOf<O> | Promise<ResultOf<O>>,
  ) =>
    core.answer(operation, async (args) => {
      await manager.begin()
      try {
        return await handle(args)
      } catch (error) {
        if (error instanceof UnknownDownloadError)
          return fail(DownloadError, DownloadError.of.notFound({ field0: error.message }))
        if (error instanceof DownloadFailedError)
          return fail(DownloadError, DownloadError.of.invalidRequest({ field0: error.failure }))
        throw error
      }
    })

  const create = async (request: calls.DownloadCreateRequest, limits: DownloadLimits = {}) => {
    if (request.url.trim() === '' || request.baseDownloadDir.trim() === '')
      return fail(DownloadError, DownloadError.of.invalidRequest({ field0: '' }))
    if (!request.contentSource && !/^https?:/i.test(request.url))
      return calls.DownloadCreateOutcome.of.rejected()
    return calls.DownloadCreateOutcome.of.claimed({
      field0: recordOf(await manager.create(request, limits)),
    })
  }

  core.answer(calls.createBrowserDownloads, () => Handle.standing('BrowserDownloads'))
  answer(calls.initDownloadManager, () => manager.list(1000).map(recordOf))
  answer(calls.createDownload, ({ request }) => create(request))
  answer(calls.createLimitedDownload, ({ request, ...limits }) => create(request, limits))
  answer(calls.listDownloads, ({ limit }) => manager.list(limit).map(recordOf))
  answer(calls.listDownloadItems, ({ limit, words, kind }) => manager.items(limit, words, kind))
  answer(calls.summarizeDownloads, ({ words }) => manager.summary(words))
  answer(calls.getDownload, ({ taskId }) => {
    const download = manager.get(taskId)
    if (!download) throw new UnknownDownloadError(taskId)
    return recordOf(download)
  })
  answer(calls.pauseDownload, async ({ taskId }) => recordOf(await manager.pause(taskId)))
  answer(calls.resumeDownload, async ({ taskId }) => recordOf(await manager.resume(taskId)))
  answer(calls.retryDownload, async ({ taskId }) => recordOf(await manager.resume(taskId)))
  answer(calls.cancelDownload, async ({ taskId }) => recordOf(await manager.cancel(taskId)))
  answer(calls.deleteDownloadRecord, ({ taskId }) => manager.delete(taskId))
  answer(calls.clearEndedDownloads, () => manager.clearEnded())
  answer(calls.forgetPrivateDownloads, () => manager.forgetPrivate())
  answer(calls.setDownloadCookies, ({ taskId, cookies }) => manager.setCookies(taskId, cookies))
  return manager
}

function recordOf(download: Download): calls.DownloadRecord {
  const { isRepeatable: _, ...item } = itemOf(download)
  return {
    ...item,
    extra1: undefined,
    extra2: undefined,
    extra3: undefined,
    options: { ...download.request, cookies: [] },
  }
}
