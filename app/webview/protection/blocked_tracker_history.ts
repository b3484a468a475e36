import { recordBlockedTrackers } from '../../settings/preferences/privacy_report.ts'

const pauseMs = 1000

let count = 0

/** A page blocks many trackers at once, so they are written down together. */
export function recordBlockedTracker(): void {
  if (++count > 1) return
  setTimeout(() => {
    void recordBlockedTrackers(count)
    count = 0
  }, pauseMs)
}
