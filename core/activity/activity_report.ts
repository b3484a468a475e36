import type { ActivityReport } from '../../protocol/activity.ts'

/** With an id, so that nobody counts it twice. */
export function activityReport(
  kind: ActivityReport['kind'],
  installation: string,
  facts: Readonly<Record<string, unknown>>,
): ActivityReport {
  return {
    id: crypto.randomUUID(),
    kind,
    timestamp: new Date().toISOString(),
    installationId: installation,
    ...facts,
  }
}
