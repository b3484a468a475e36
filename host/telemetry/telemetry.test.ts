import assert from 'node:assert/strict'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import type { SignInReport } from '../../protocol/sign_in_report.ts'
import type { Channels } from '../channels.ts'
import type { Services } from '../services.ts'
import { SupportFiles } from '../support_files.ts'
import { Telemetry } from './telemetry.ts'

const faults = 'http://0123456789abcdef0123456789abcdef@127.0.0.1:9/1'

/** A start with these services, which an earlier one has left something for others. */
function start(context: TestContext, services: Services) {
  context.mock.timers.enable({ apis: ['setTimeout'] })
  const supportFolder = mkdtempSync(join(tmpdir(), 'vexlan-telemetry-'))
  context.after(() => rmSync(supportFolder, { recursive: true }))
  const waiting = join(supportFolder, 'analytics')
  mkdirSync(join(waiting, 'gone'), { recursive: true })
  const consent = { initial_setup: { version: 3, completedAtMs: 1, consentAgreedAtMs: 1 } }
  writeFileSync(join(supportFolder, 'onboarding_completion.json'), JSON.stringify(consent))
  const telemetry = new Telemetry({
    supportFolder,
    windowFolder: supportFolder,
    files: new SupportFiles(supportFolder),
    services,
    release: { appVersion: '1', buildNumber: '' },
  })
  return { telemetry, waiting }
}

test('what waited for an address that is gone is deleted, some time after the start', async (context) => {
  const { telemetry, waiting } = start(context, {})
  telemetry.log.log('error', 'failed', {})
  context.mock.timers.tick(5000)
  while (existsSync(waiting)) await new Promise(setImmediate)
  await telemetry.close()
  assert.ok(!existsSync(waiting))
})

test('an error is on the disk when the browser has closed, and nobody else’s folder stays', async (context) => {
  const { telemetry, waiting } = start(context, { faults, analytics: 'https://a.example' })
  assert.deepEqual(telemetry.receivers, ['faults'], 'what can’t be understood is not set')
  telemetry.log.log('error', 'failed', {})
  telemetry.log.log('error', 'failed', {})
  context.mock.timers.tick(5000)
  while (existsSync(join(waiting, 'gone'))) await new Promise(setImmediate)
  await telemetry.close()
  const [folder = ''] = readdirSync(waiting)
  assert.match(folder, /^[0-9a-f]{64}$/)
  assert.deepEqual(readdirSync(join(waiting, folder)), ['faults.json'])
})

test('a sign-in that is stuck is told like a fault, with the number of the installation and nobody’s address', async (context) => {
  const { telemetry, waiting } = start(context, { faults })
  const served = new Map<string, (given: never) => Promise<void>>()
  telemetry.serve({
    serve: ({ name }: { name: string }, run: never) => served.set(name, run),
  } as unknown as Channels)
  const facts = { stage: 'server_auth', diagnostic_code: '3FA9-C01B', provider: 'ann@example.com' }
  const about = { name: 'auth_attempt_stalled', code: 'no_result_observed', stage: 'server_auth' }
  const steps = [{ name: 'auth_page_shown', elapsedMs: 5, facts }]
  const report: SignInReport = { ...about, timestampMs: Date.now(), level: 'warning', facts, steps }
  await served.get('tellOfSignIn')?.(report as never)
  await telemetry.close()
  const [folder = ''] = readdirSync(waiting).filter((name) => name !== 'gone')
  const stored = readFileSync(join(waiting, folder, 'faults.json'), 'utf8')
  const [{ level, tags, contexts, breadcrumbs }] = JSON.parse(stored).events
  assert.deepEqual([level, tags.reason_code], ['warning', 'no_result_observed'])
  assert.match(contexts.sign_in.install_id, /^[0-9a-f]{32}$/)
  assert.equal(contexts.sign_in.diagnostic_code, '3FA9-C01B')
  assert.equal(breadcrumbs.values[0].message, 'auth_page_shown')
  assert.doesNotMatch(stored, /example/)
})
