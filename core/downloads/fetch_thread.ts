import { parentPort, workerData } from 'node:worker_threads'
import { failureOf } from './download_failure.ts'
import type { FetchNews, FetchTask } from './fetch_aside.ts'
import { fetchFile } from './fetch_file.ts'

const tellAgainMs = 100

const { request, file, progress } = workerData as FetchTask
const abort = new AbortController()
const tell = (news?: Partial<FetchNews>) => parentPort?.postMessage({ progress, ...news } satisfies FetchNews)
parentPort?.once('message', () => abort.abort())
const timer = setInterval(tell, tellAgainMs)
let failure: FetchNews['failure']
try {
  await fetchFile({ ...request, signal: abort.signal }, file, progress, () => tell({ isAnswer: true }))
} catch (error) {
  failure = failureOf(error)
}
clearInterval(timer)
tell({ isOver: true, failure })
parentPort?.close()
