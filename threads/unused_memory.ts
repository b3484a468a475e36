const intervalMs = 10_000

/**
 * Every thread keeps what it has once had from the system: eight megabytes after a start, and far more after a large
 * document. The C library of Linux can be told to give it back, which takes a millisecond or two.
 */
export function returnUnusedMemory(): () => void {
  if (process.platform !== 'linux') return () => {}
  let trim: ReturnType<typeof findTrim> | undefined
  const timer = setInterval(() => {
    trim ??= findTrim()
    trim(0n)
  }, intervalMs)
  return () => clearInterval(timer)
}

/** Does nothing where the system has another library. */
function findTrim(): (keptBytes: bigint) => unknown {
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
