import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { SignInReport } from '../../../protocol/sign_in_report.ts'
import '../../../tests/test_window.ts'

const { AuthFlowDiagnostics } = await import('./auth_flow_diagnostics.ts')

function follow() {
  const sent: SignInReport[] = []
  const receiver = { isThere: true }
  const diagnostics = new AuthFlowDiagnostics({
    isActive: () => receiver.isThere,
    send: (report) => sent.push(report),
  })
  const told = () => sent.map(({ name, code, level, stage }) => [name, code, level, stage].join(' '))
  return { diagnostics, receiver, sent, told }
}

test('a sign-in without an answer is told once, with the steps that led there', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const { diagnostics, sent, told } = follow()
  const visit = diagnostics.startPageFlow('syncGate')
  await diagnostics.followRequest('email_login_submit_email', async () => {})
  diagnostics.waitOnPage(true)
  t.mock.timers.tick(29_000)
  diagnostics.waitOnPage(false)
  t.mock.timers.tick(29_000)
  assert.deepEqual(told(), [])

  const attempt = diagnostics.startAttempt('login', 'somebody')
  t.mock.timers.tick(90_000)
  assert.deepEqual(told(), ['auth_attempt_stalled no_result_observed warning native_authorization'])
  assert.deepEqual(
    sent[0]?.steps.map(({ name, facts }) => `${facts.sequence} ${name}`),
    [
      '1 auth_page_shown',
      '2 auth_request_started',
      '3 auth_request_finished',
      '4 auth_attempt_started',
      '5 auth_attempt_stalled',
    ],
  )
  const { provider, entry_point, had_stall } = sent[0]?.facts ?? {}
  assert.deepEqual([provider, entry_point, had_stall], ['other', 'sync_gate', true])
  diagnostics.finishAttempt(attempt, 'failed', 'associationConflict')
  diagnostics.finishAttempt(diagnostics.startAttempt('login', 'wechat'), 'failed', 'providerFailure')
  diagnostics.endPageFlow(visit)
  assert.deepEqual(told().slice(1), ['auth_attempt_finished provider_failure error native_authorization'])
})

test('where nobody is told of faults, no step is kept', () => {
  const { diagnostics, receiver, told } = follow()
  receiver.isThere = false
  assert.equal(diagnostics.startPageFlow('account'), undefined)
  diagnostics.finishAttempt(diagnostics.startAttempt('login', 'wechat'), 'failed', 'unknown')
  assert.deepEqual(told(), [])
})
