import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openBrowser } from '../host/browser.ts'
import { faultEvent } from '../host/telemetry/fault_event.ts'
import { logRecord } from '../protocol/log/log_record.ts'
import { type Bench, inBrowser, repeat } from './bench.ts'
import { startTime } from './start.ts'

const logLines: readonly Bench[] = [
  { name: 'log line in the window', aim: 'under 0.15', text: '' },
  { name: 'log line of 4000 characters', aim: 'under 0.3', text: 'key=value '.repeat(400) },
].map(({ name, aim, text }) => ({
  name,
  unit: 'ms',
  aim,
  run: () =>
    inBrowser(
      ({ window }) => repeat(5, () => window.evaluate(`testLog.cost(500, '${text}')`) as Promise<number>),
      'tests/log_window.ts',
    ),
}))

export const telemetryBenches: readonly Bench[] = [
  ...logLines,
  {
    name: 'frames a second with the performance panel',
    unit: 'frames',
    aim: '60',
    async run() {
      const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
      const size = { width: 1280, height: 800 }
      const browser = await openBrowser({ headless: true, urls: [], profile, size })
      if (!browser) throw new Error('the profile is in use')
      const { window } = browser
      for (const key of ['settings', 'browser-settings-category-7', 'settings-performanceMonitor'])
        await window.locator(`[data-testid="${key}"]`).click()
      for (const _ of [1, 2]) await window.keyboard.press('Escape')
      const figures = await repeat(5, async () => {
        await new Promise((resolve) => setTimeout(resolve, 2500))
        return window.$eval('[data-testid="performance-hud"] td', (cell) => Number(cell.textContent))
      })
      await browser.close()
      return figures
    },
  },
  {
    name: 'window usable with 100 reports for a dead receiver',
    unit: 'ms',
    aim: 'as without them',
    run() {
      const profile = mkdtempSync(join(tmpdir(), 'vexlan-bench-'))
      leaveReports(join(profile, 'support'))
      return repeat(5, () => startTime(profile))
    },
  },
]

/** Nobody listens at port 9. */
const deadReceiver = 'http://0123456789abcdef0123456789abcdef@127.0.0.1:9/1'

function leaveReports(support: string): void {
  const digest = createHash('sha256').update(`${deadReceiver}|production`).digest('hex')
  const folder = join(support, 'analytics', digest)
  mkdirSync(folder, { recursive: true })
  const error = new Error('x')
  const event = faultEvent(
    logRecord('error', 'x', { error }),
    { appVersion: '1', buildNumber: '' },
    'production',
  )
  const events = Array.from({ length: 100 }, () => ({ ...event, event_id: randomBytes(16).toString('hex') }))
  writeFileSync(join(folder, 'faults.json'), JSON.stringify({ version: 1, events, acknowledged: [] }))
  writeFileSync(join(support, 'services.json'), JSON.stringify({ faults: deadReceiver }))
  const consent = { initial_setup: { version: 3, completedAtMs: 1, consentAgreedAtMs: 1 } }
  writeFileSync(join(support, 'onboarding_completion.json'), JSON.stringify(consent))
}
