import { currentTranslations } from './l10n.ts'

/**
 * The text for a refusal of the account service. Its message is never shown: it ends with a code, as
 * "(code: validation)", and inside an account flow names a reason before that.
 */
export function describeAccountServiceError(status: number, message: string, authFlow?: string): string {
  if (status === 401 && authFlow === 'passwordLogin')
    return currentTranslations().accountFlow.invalidCredentials
  const code = parseTrailingErrorCode(message)
  if (!code) return textOfStatus(status)
  return textOfFlowReason(code, accountFlowReason(message)) ?? textOfCode(code)
}

function parseTrailingErrorCode(message: string): string | undefined {
  const marker = '(code: '
  const start = message.lastIndexOf(marker)
  if (start < 0 || !message.endsWith(')')) return undefined
  return message.slice(start + marker.length, -1).trim() || undefined
}

function accountFlowReason(message: string): string {
  return (message.split(' (code: ', 1)[0] as string).trim()
}

function textOfFlowReason(code: string, reason: string): string | undefined {
  const { accountFlow } = currentTranslations()
  switch (`${code} ${reason}`) {
    case 'auth_rate_limited account_flow_rate_limited':
      return accountFlow.rateLimited
    case 'feature_not_available account_flow_delivery_unavailable':
      return accountFlow.deliveryUnavailable
    case 'validation account_flow_invalid_code':
      return accountFlow.invalidCode
    case 'validation account_flow_code_attempts_exhausted':
      return accountFlow.codeAttemptsExhausted
    case 'validation account_flow_invalid_email':
      return accountFlow.invalidEmail
    case 'validation account_flow_invalid_input':
      return accountFlow.invalidAction
    case 'conflict account_flow_conflict':
      return accountFlow.flowConflict
    case 'conflict account_flow_email_conflict':
      return accountFlow.emailConflict
    default:
      return undefined
  }
}

function textOfCode(code: string): string {
  const { auth, externalAuth } = currentTranslations().errors
  switch (code) {
    case 'validation':
      return auth.invalidInput
    case 'conflict':
      return auth.conflict
    case 'idempotency_conflict':
      return auth.duplicateRequest
    case 'unauthorized':
      return auth.unauthorized
    case 'forbidden':
      return auth.forbidden
    case 'not_found':
      return auth.notFound
    case 'invalid_external_credential':
    case 'external_auth_failed':
      return auth.externalAuthFailed
    case 'external_account_link_required':
      return externalAuth.linkRequired
    case 'external_identity_conflict':
      return externalAuth.identityConflict
    case 'last_login_method':
      return externalAuth.lastLoginMethod
    case 'auth_rate_limited':
      return auth.rateLimited
    case 'external_provider_error':
    case 'external_provider_timeout':
      return auth.externalProviderUnavailable
    default:
      return auth.serverUnavailable
  }
}

function textOfStatus(status: number): string {
  const { auth } = currentTranslations().errors
  switch (status) {
    case 400:
    case 422:
      return auth.invalidInput
    case 401:
      return auth.unauthorized
    case 403:
      return auth.forbidden
    case 404:
      return auth.notFound
    case 409:
      return auth.conflict
    case 429:
      return auth.rateLimited
    default:
      return auth.serverUnavailable
  }
}
