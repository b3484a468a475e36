import { updatePrivacyHistory } from '../../settings/preferences/privacy_report.ts'

/** One source for all pages of a run: the history keeps every source for good. */
const source = crypto.randomUUID()
const pauseMs = 1000

let total = 0
let isWaiting = false

/** A page blocks many trackers at once, so they are written down together. */
export function recordBlockedTracker(): void {
  total++
  if (isWaiting) return
  isWaiting = true
  setTimeout(() => {
    isWaiting = false
    void updatePrivacyHistory({ source, total })
  }, pauseMs)
}
