/** Pages, frames and requests may go under any command. Every other failure is a fault of ours, and is told. */
export function ignoreIfGone(error: unknown): void {
  // Known by its name: the library itself is loaded while the engine starts, and nothing may need it earlier.
  if ((error as Error | undefined)?.name !== 'ProtocolError') console.error(error)
}
