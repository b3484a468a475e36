import assert from 'node:assert/strict'
import { test } from 'node:test'
import { AgentConfigError } from '../../../../protocol/errors.ts'
import { CommonErrorKind, type CoreFault } from '../../../../protocol/faults.ts'
import '../../../../tests/test_window.ts'
import { classifyDiscoveryFailure } from './provider_failure.ts'

test('each failure of a provider is told for what it is', () => {
  const failureOf = (message: string) => {
    const fault = { kind: CommonErrorKind.of.network({ field0: message }), fault: {} } as unknown as CoreFault
    return classifyDiscoveryFailure(AgentConfigError.of.common({ field0: fault }))
  }
  const cases = {
    'HTTP 401': 'authentication',
    'HTTP 403': 'permission',
    'HTTP 404': 'endpoint',
    'HTTP 408': 'timeout',
    'HTTP 504': 'timeout',
    'HTTP 429': 'rateLimited',
    'HTTP 503': 'unavailable',
    'status code: 418': 'unknown',
    'TIMED OUT': 'timeout',
    'connect ECONNREFUSED 127.0.0.1:8080': 'network',
  }
  for (const [message, failure] of Object.entries(cases)) assert.equal(failureOf(message), failure, message)
  assert.equal(classifyDiscoveryFailure(new Error('timeout')), 'unknown')
})
