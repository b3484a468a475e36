import type { DownloadRecord } from '../../../protocol/downloads.ts'
import { browserDownloadService } from './download_service.ts'

const lookAgainAfterMs = 2000

const watched = new Set<string>()
let isLooking = false

/** Whatever has failed since the last look is told together, once. */
export function watchForFailure(id: string, tell: (failed: readonly DownloadRecord[]) => void): void {
  watched.add(id)
  if (!isLooking) void look(tell)
}

async function look(tell: (failed: readonly DownloadRecord[]) => void): Promise<void> {
  isLooking = true
  while (watched.size > 0) {
    await new Promise((resolve) => setTimeout(resolve, lookAgainAfterMs))
    const failed: DownloadRecord[] = []
    for (const id of watched) {
      const read = await browserDownloadService.getDownload(id)
      if (read.outcome === 'success' && ['inProgress', 'queued'].includes(read.value.state)) continue
      watched.delete(id)
      if (read.outcome === 'success' && read.value.state === 'failed') failed.push(read.value)
    }
    if (failed.length > 0) tell(failed)
  }
  isLooking = false
}
