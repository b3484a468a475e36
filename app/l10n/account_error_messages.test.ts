import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { describeAccountServiceError } from './account_error_messages.ts'
import { setAppLocale } from './l10n.ts'

before(() => setAppLocale('en'))

const invalid = 'The submitted account information is invalid.'
const conflict =
  'This account information already exists or conflicts with an existing record. Please check and try again.'
const expired = 'Sign-in expired. Please sign in again.'
const forbidden = 'You do not have permission to perform this action.'
const notFound = 'The requested account or resource was not found.'
const tooMany = 'Too many sign-in attempts. Please try again later.'
const unavailable = 'The authentication service is temporarily unavailable. Please try again later.'
const wrongCode = 'The verification code is incorrect. Enter the code sent for this request.'
const externalFailed = 'External account verification failed. Please try again.'
const externalUnavailable = 'The external sign-in service is temporarily unavailable. Please try again later.'

function describesEach(
  title: string,
  cases: readonly [status: number, message: string, text: string][],
): void {
  test(title, () => {
    assert.deepEqual(
      cases.map(([status, message]) => [status, message, describeAccountServiceError(status, message)]),
      cases,
    )
  })
}

describesEach('inside an account flow, code and reason choose the text together', [
  [
    429,
    'account_flow_rate_limited (code: auth_rate_limited)',
    'Too many requests, or your verification code is still being sent. Wait before trying again.',
  ],
  [
    503,
    'account_flow_delivery_unavailable (code: feature_not_available)',
    'Verification codes cannot be sent right now. Try again later.',
  ],
  [422, ' account_flow_invalid_code  (code: validation)', wrongCode],
  [
    422,
    'account_flow_code_attempts_exhausted (code: validation)',
    'Too many incorrect attempts. Request a new verification code.',
  ],
  [
    422,
    'account_flow_invalid_email (code: validation)',
    'The email address format is incorrect. Check it and try again.',
  ],
  [
    422,
    'account_flow_invalid_input (code: validation)',
    'This action is not available at the current step. Select Check progress and try again.',
  ],
  [
    409,
    'account_flow_conflict (code: conflict)',
    'Verification has changed. Select Check progress to continue, or start again if it has expired.',
  ],
  [
    409,
    'account_flow_email_conflict (code: conflict)',
    'This email cannot be used for this step. Use another email or return to sign in.',
  ],
  [422, 'account_flow_conflict (code: validation)', invalid],
])

describesEach('a code decides over the status', [
  [500, 'x (code: validation)', invalid],
  [500, 'x (code: conflict)', conflict],
  [500, 'x (code: idempotency_conflict)', 'This request has already been submitted.'],
  [500, 'x (code: unauthorized)', expired],
  [500, 'x (code: forbidden)', forbidden],
  [500, 'x (code: not_found)', notFound],
  [500, 'x (code: invalid_external_credential)', externalFailed],
  [500, 'x (code: external_auth_failed)', externalFailed],
  [
    500,
    'x (code: external_account_link_required)',
    'This external account must be linked to your current account first.',
  ],
  [
    500,
    'x (code: external_identity_conflict)',
    'This external account is already linked to another account.',
  ],
  [
    500,
    'x (code: last_login_method)',
    'This is the only sign-in method for your account. Set a password or link another method before unlinking it.',
  ],
  [500, 'x (code: auth_rate_limited)', tooMany],
  [500, 'x (code: external_provider_error)', externalUnavailable],
  [500, 'x (code: external_provider_timeout)', externalUnavailable],
  [400, 'x (code: internal)', unavailable],
  [404, 'x (code: something_new)', unavailable],
  [404, 'x (code: Validation)', unavailable],
])

describesEach('without a code the status decides', [
  [400, '', invalid],
  [422, 'x', invalid],
  [401, 'x', expired],
  [403, 'x', forbidden],
  [404, 'x (code: validation) later', notFound],
  [409, 'x (code:  )', conflict],
  [429, 'x', tooMany],
  [500, 'x', unavailable],
])

describesEach('of two codes the last one counts, and the reason ends before the first', [
  [422, 'account_flow_invalid_code (code: conflict) (code: validation)', wrongCode],
])

test('a refused password sign-in says so, whatever code came with it', () => {
  const message = 'x (code: auth_rate_limited)'
  const text = 'The email or password is incorrect. Please try again.'
  assert.equal(describeAccountServiceError(401, message, 'passwordLogin'), text)
  assert.equal(describeAccountServiceError(401, message, 'emailLogin'), tooMany)
  assert.equal(describeAccountServiceError(429, message, 'passwordLogin'), tooMany)
})
