import { randomBytes } from 'node:crypto'
import { maskLogValue } from '../../protocol/log/mask.ts'
import type { SignInReport } from '../../protocol/sign_in_report.ts'
import type { AppRelease } from '../release.ts'
import { type FaultEvent, releaseName } from './fault_event.ts'

/** A sign-in that is stuck or has failed, with the steps that led there. */
export function signInEvent(
  report: SignInReport,
  { appVersion, buildNumber }: AppRelease,
  { environment, installId }: { readonly environment: string; readonly installId: string | undefined },
): FaultEvent {
  // Nothing personal is in it. The log's masks stand behind that.
  const { timestampMs, level, name, code, stage, facts, steps }: SignInReport = JSON.parse(
    JSON.stringify(report, maskLogValue),
  )
  const event_id = randomBytes(16).toString('hex')
  const beganAtMs = timestampMs - (steps.at(-1)?.elapsedMs ?? 0)
  return {
    event_id,
    timestamp: new Date(timestampMs).toISOString(),
    level,
    message: { formatted: name },
    release: releaseName(appVersion, buildNumber),
    environment,
    platform: 'javascript',
    fingerprint: ['{{ default }}', name, code, stage],
    tags: {
      app_version: appVersion,
      ...(buildNumber && { app_build_number: buildNumber }),
      ...{ stage, reason_code: code, source: 'plover' },
    },
    contexts: { sign_in: { ...facts, event_id, ...(installId && { install_id: installId }) } },
    exception: {
      values: [{ type: 'SignInDiagnostics', value: code, mechanism: { type: name, handled: true } }],
    },
    breadcrumbs: {
      values: steps.map(({ name: message, elapsedMs, facts: data }) => ({
        timestamp: new Date(beganAtMs + elapsedMs).toISOString(),
        ...{ category: 'sign_in', message, data: { ...data, elapsed_ms: elapsedMs } },
      })),
    },
  }
}
