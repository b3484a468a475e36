import type { ActivityReport } from '../../protocol/activity.ts'
import type { Receiver } from './waiting_reports.ts'

const keptMs = 30 * 24 * 60 * 60 * 1000

/** Each report is a JSON object of its own. */
export function activityReceiver(address: URL, file: string): Receiver<ActivityReport> {
  return {
    scope: 'Activity',
    file,
    mostItems: 2000,
    keptMs,
    batchSize: 1,
    idOf: ({ id }) => id,
    timeOf: ({ timestamp }) => Date.parse(timestamp),
    isItem: isActivityReport,
    requestFor: ([report]) => ({
      url: address.href,
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(report),
    }),
  }
}

function isActivityReport(value: unknown): value is ActivityReport {
  const { id, timestamp } = (value ?? {}) as Partial<ActivityReport>
  return typeof id === 'string' && !Number.isNaN(Date.parse(String(timestamp)))
}
