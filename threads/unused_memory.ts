import { flushCompileCache } from 'node:module'
import { performance } from 'node:perf_hooks'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { isMainThread } from 'node:worker_threads'

const intervalMs = 10_000
/** Within that time. Who works longer is in use, and would be held up. */
const mostWorkAtRestMs = 50
/** Who has done less since the last time has left next to nothing. */
const leastWorkMs = 100

/**
 * Every thread keeps what it has once had from the system: twenty megabytes after a start, and far more after a large
 * document. At rest, this one collects what its scripts have left, which takes ten milliseconds; `forget` can add to that.
 * The C library of Linux is told to give back the rest, which takes one or two.
 */
export function returnUnusedMemory(forget = () => {}): () => void {
  const workedMs = () => performance.eventLoopUtilization().active
  let seenMs = workedMs()
  let collectedMs = 0
  let trim: ReturnType<typeof findTrim> | undefined
  const timer = setInterval(() => {
    const nowMs = workedMs()
    const isAtRest = nowMs - seenMs < mostWorkAtRestMs
    seenMs = nowMs
    if (isAtRest && nowMs - collectedMs > leastWorkMs) {
      forget()
      // What was compiled for earlier starts is also kept as it was read.
      flushCompileCache()
      collectGarbage()
      collectedMs = workedMs()
    }
    if (!isMainThread) return
    trim ??= findTrim()
    trim(0n)
  }, intervalMs).unref()
  return () => clearInterval(timer)
}

/** Any other way leaves the room for new objects as large as it has once been. */
function collectGarbage(): void {
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('globalThis.gc')
  // With another set of flags, what was compiled for earlier starts counts for nothing.
  setFlagsFromString('--no-expose-gc')
  collect?.({ type: 'major', execution: 'sync', flavor: 'last-resort' })
}

/** Does nothing where the system has another library. */
function findTrim(): (keptBytes: bigint) => unknown {
  if (process.platform !== 'linux') return () => {}
  const { emitWarning } = process
  // Else Node.js tells whoever has started us in a terminal that these functions may change one day.
  process.emitWarning = () => {}
  try {
    const { functions } = process.getBuiltinModule('node:ffi').dlopen('libc.so.6', {
      malloc_trim: { arguments: ['uint64'], return: 'int32' },
    })
    return functions.malloc_trim
  } catch {
    return () => {}
  } finally {
    process.emitWarning = emitWarning
  }
}
