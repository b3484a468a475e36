/** Known by their names: the library is loaded while the engine starts, and nothing may need it earlier. */
const protocolErrors = ['ProtocolError', 'TargetCloseError', 'ConnectionClosedError']

/** Pages, frames and requests may go under any command. Every other failure is a fault of ours, and is told. */
export function ignoreIfGone(error: unknown): void {
  if (!protocolErrors.includes((error as Error | undefined)?.name ?? '')) console.error(error)
}
