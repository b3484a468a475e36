import { once } from 'node:events'
import { Worker } from 'node:worker_threads'

/** Beside all other work. Whoever can't look has found nothing. */
export async function isWholeDatabase(path: string): Promise<boolean> {
  const thread = new Worker(new URL('check_thread.ts', import.meta.url), { workerData: path })
  // The browser does not wait for it to end.
  thread.unref()
  const [isWhole] = await once(thread, 'message')
  return isWhole as boolean
}
