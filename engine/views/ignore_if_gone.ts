import { ProtocolError } from 'puppeteer-core'

/** Pages, frames and requests may go under any command. Every other failure is a fault of ours, and is told. */
export function ignoreIfGone(error: unknown): void {
  if (!(error instanceof ProtocolError)) console.error(error)
}
