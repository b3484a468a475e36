/** Known by their names: the library is loaded while the engine starts, and nothing may need it earlier. */
const protocolErrors = ['ProtocolError', 'TargetCloseError', 'ConnectionClosedError']

let tellFault: (error: unknown) => void = console.error

/** From now on somebody hears of what has gone wrong in here. */
export function tellEngineFaults(listener: (error: unknown) => void): void {
  tellFault = listener
}

/** Pages, frames and requests may go under any command. Every other failure is a fault of ours, and is told. */
export function ignoreIfGone(error: unknown): void {
  if (!protocolErrors.includes((error as Error | undefined)?.name ?? '')) tellFault(error)
}
