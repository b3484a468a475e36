import * as calls from '../../protocol/acquisition.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { activityReport } from '../activity/activity_report.ts'
import type { Core } from '../runtime/core.ts'
import type { ReadableDb, WritableDb } from '../runtime/database.ts'

const known: ReadonlySet<string> = new Set(Object.values(calls.acquisitionSources))

/**
 * How the person came to the browser, and how far that has been reported. It stands in the database, which goes when
 * they clear their data.
 */
export function answerAcquisition({ answer, db, options }: Core): void {
  answer(calls.openInstallationIdentity, () => Handle.standing('InstallationIdentity'))
  answer(calls.runAcquisitionAction, ({ action, source }) => {
    db().transaction(() => run(db(), action, source))
    return stateOf(db())
  })
  answer(calls.createAcquisitionSession, () => Handle.standing('AcquisitionSession'))
  answer(calls.reportAcquisitionSource, ({ source, installationId }) => {
    const report = activityReport('source', installationId, { source: calls.acquisitionSources[source] })
    options.report(report)
    return { field0: 0, field1: '', field2: undefined, field3: '', field4: report.timestamp }
  })
}

function run(db: WritableDb, action: calls.AcquisitionAction, source: string | undefined): void {
  if (action === 'load') return
  // Another answer has not been reported yet.
  if (action === 'select' || action === 'clear') {
    db.run("DELETE FROM installation WHERE name LIKE 'acquisition%'")
    if (action === 'select' && known.has(source ?? '')) keep(db, 'acquisitionSource', source as string)
  } else {
    keep(db, action === 'markReported' ? 'acquisitionReported' : 'acquisitionBound', 'true')
  }
}

function keep(db: WritableDb, name: string, value: string): void {
  db.run('INSERT OR REPLACE INTO installation (name, value) VALUES (?, ?)', name, value)
}

export function installationId(db: ReadableDb): string {
  return stateOf(db).installationId
}

function stateOf(db: ReadableDb): calls.InstallationAcquisitionState {
  const rows = db.all<{ name: string; value: string }>('SELECT name, value FROM installation')
  const values = new Map(rows.map(({ name, value }) => [name, value]))
  return {
    installationId: values.get('id') ?? values.get('deviceId') ?? '',
    selectedSource: values.get('acquisitionSource'),
    reported: values.has('acquisitionReported'),
    bound: values.has('acquisitionBound'),
  }
}
