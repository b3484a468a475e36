import { Worker } from 'node:worker_threads'
import type { DownloadFailure } from '../../protocol/downloads.ts'
import { DownloadFailedError } from './download_failure.ts'
import type { FetchFileRequest, FetchProgress } from './fetch_file.ts'

export interface FetchTask {
  readonly request: Omit<FetchFileRequest, 'signal'>
  readonly file: string
  readonly progress: FetchProgress
}

export interface FetchNews {
  readonly progress: FetchProgress
  readonly isAnswer?: boolean
  readonly isOver?: boolean
  readonly failure?: DownloadFailure | undefined
}

/**
 * `fetchFile` on a thread of its own: each large file leaves so many used buffers behind that clearing them away would
 * hold up every other call of the core.
 */
export async function fetchFileAside(
  { signal, ...request }: FetchFileRequest,
  file: string,
  progress: FetchProgress,
  onAnswer: () => void,
): Promise<void> {
  signal.throwIfAborted()
  const workerData: FetchTask = { request, file, progress }
  const thread = new Worker(new URL('fetch_thread.ts', import.meta.url), { workerData })
  const stop = () => thread.postMessage('stop')
  signal.addEventListener('abort', stop)
  try {
    await new Promise<void>((resolve, reject) => {
      thread.on('message', ({ progress: latest, isAnswer, isOver, failure }: FetchNews) => {
        Object.assign(progress, latest)
        if (isAnswer) onAnswer()
        if (failure) reject(new DownloadFailedError(failure))
        else if (isOver) resolve()
      })
      thread.once('error', reject)
      thread.once('exit', () => reject(new Error('the thread that fetches has ended')))
    })
  } finally {
    signal.removeEventListener('abort', stop)
    void thread.terminate()
  }
}
