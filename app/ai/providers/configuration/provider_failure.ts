import { coreErrorOf } from '../../../core_bridge/runtime/core_errors.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'

/** Why a provider has not told its models, or a model can't be chosen. */
export type ProviderModelDiscoveryFailure =
  | 'authentication'
  | 'permission'
  | 'endpoint'
  | 'rateLimited'
  | 'unavailable'
  | 'timeout'
  | 'network'
  | 'unsupported'
  | 'unknown'

const failuresByStatus: Readonly<Record<number, ProviderModelDiscoveryFailure>> = {
  401: 'authentication',
  403: 'permission',
  404: 'endpoint',
  408: 'timeout',
  429: 'rateLimited',
  504: 'timeout',
}

/** The core says "HTTP 401", "timeout" or what went wrong on the way. */
export function classifyDiscoveryFailure(error: unknown): ProviderModelDiscoveryFailure {
  const kind = coreErrorOf(error)?.kind
  if (kind?.tag !== 'network') return 'unknown'
  const message = kind.field0
  const status = Number(/(?:status(?:\s+code)?|http)[\s:=]+([45]\d{2})\b/i.exec(message)?.[1] ?? 0)
  if (status > 0) return failuresByStatus[status] ?? (status < 500 ? 'unknown' : 'unavailable')
  return /timed?\s*out|timeout/i.test(message) ? 'timeout' : 'network'
}

export function discoveryFailureText(failure: ProviderModelDiscoveryFailure): string {
  const texts = currentTranslations().agentSettings.connectionWizard
  switch (failure) {
    case 'authentication':
      return texts.discoveryAuthentication
    case 'permission':
      return texts.discoveryPermission
    case 'endpoint':
      return texts.discoveryEndpoint
    case 'rateLimited':
      return texts.discoveryRateLimited
    case 'unavailable':
      return texts.discoveryUnavailable
    case 'timeout':
      return texts.discoveryTimeout
    case 'network':
      return texts.discoveryNetwork
    case 'unsupported':
      return texts.unsupportedModel
    case 'unknown':
      return texts.discoveryUnknown
  }
}
