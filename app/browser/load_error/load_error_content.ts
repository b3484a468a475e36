import type { WebResourceError, WebResourceRequest } from '../../../protocol/web_view/web_view.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import type { PageEnd } from '../tabs/load_failure.ts'

export interface FailedLoad {
  /** May be empty. */
  readonly message: string
  readonly request?: WebResourceRequest | undefined
  readonly error?: Pick<WebResourceError, 'description'> & { readonly type: string }
  readonly endedBy?: PageEnd | undefined
}

export interface DeviceDetails {
  readonly platform: string
  readonly device: string
  readonly appVersion: string
}

export interface LoadErrorContent {
  readonly title: string
  readonly message: string
  /** What the engine calls the failure. */
  readonly code?: string | undefined
  readonly hints: readonly string[]
  /** Technical, for whoever is asked for help. */
  readonly details: readonly string[]
}

/** What happened and what helps, in the language in use. */
export function describeFailedLoad(failed: FailedLoad, device?: DeviceDetails): LoadErrorContent {
  const texts = currentTranslations().browser.loadError
  // Of a page that has ended, the engine knows no more than that.
  const error = failed.endedBy ? undefined : failed.error
  const code = error?.type.trim() || undefined
  const description = error?.description.trim() ?? ''
  const url = failed.request?.url.trim()
  const statusCode = /^HTTP (\d+)$/.exec(description)?.[1]
  const [title, message, ...hints] = failed.endedBy
    ? explainEnd(failed.endedBy)
    : statusCode
      ? explainStatus(Number(statusCode))
      : explain(code, description, failed.message.trim())
  const details = [
    ...(statusCode
      ? [texts.statusCode({ statusCode })]
      : [code && texts.errorCode({ code }), description && texts.rawDescription({ details: description })]),
    url && texts.requestUrl({ url }),
    texts.scope({ scope: failed.request?.isForMainFrame ? texts.mainFrame : texts.subResource }),
    device?.platform && texts.platformInfo({ platform: device.platform }),
    device?.device && texts.deviceInfo({ deviceName: device.device }),
    device?.appVersion && texts.appVersionInfo({ version: device.appVersion }),
  ]
  return { title, message, code, hints, details: details.filter((line) => !!line) as string[] }
}

type Explanation = readonly [title: string, message: string, ...hints: string[]]

function explainEnd(endedBy: PageEnd): Explanation {
  const hint = pair('点按“重试”可重新打开网页。', 'Press “Retry” to open it again.')
  return endedBy === 'person'
    ? [
        pair('网页已结束', 'Page Ended'),
        pair('网页没有响应，你结束了它。', 'The page was not responding, and you ended it.'),
        hint,
      ]
    : [
        pair('网页已崩溃', 'Page Crashed'),
        pair('网页意外停止了运行。', 'The page has stopped unexpectedly.'),
        hint,
      ]
}

/** The server was reached, and has nothing to show. */
function explainStatus(statusCode: number): Explanation {
  const texts = currentTranslations().browser.loadError
  const hints = [texts.httpSuggestionAddress, texts.httpSuggestionPermission, texts.httpSuggestionLater]
  switch (statusCode) {
    case 400:
    case 401:
    case 403:
    case 404:
    case 408:
    case 429:
      return [texts[`http${statusCode}Title`], texts[`http${statusCode}Subtitle`], ...hints]
  }
  const kind = statusCode >= 600 ? 'httpUnexpected' : statusCode >= 500 ? 'http5xx' : 'http4xx'
  return [texts[`${kind}Title`], texts[`${kind}Subtitle`], ...hints]
}

function explain(code = '', description: string, message: string): Explanation {
  const texts = currentTranslations().browser.loadError
  const named = (...parts: string[]) => parts.some((part) => code.toLowerCase().includes(part))
  const told = (...parts: string[]) => parts.some((part) => description.toLowerCase().includes(part))
  if (named('timeout') || told('timed out')) {
    return [
      texts.timeoutTitle,
      texts.timeoutSubtitle,
      texts.timeoutSuggestionNetwork,
      texts.timeoutSuggestionSwitch,
      texts.timeoutSuggestionSite,
    ]
  }
  if (named('host_lookup', 'unknown_host') || told('dns')) {
    return [
      texts.dnsTitle,
      texts.dnsSubtitle,
      texts.dnsSuggestionAddress,
      texts.dnsSuggestionSettings,
      texts.dnsSuggestionNetwork,
    ]
  }
  if (named('internet_disconnected') || told('disconnected')) {
    return [
      texts.disconnectedTitle,
      texts.disconnectedSubtitle,
      texts.disconnectedSuggestionCheck,
      texts.disconnectedSuggestionWait,
      texts.disconnectedSuggestionRestriction,
    ]
  }
  if (named('ssl', 'certificate') || told('ssl', 'certificate')) {
    return [
      texts.sslTitle,
      texts.sslSubtitle,
      texts.sslSuggestionTime,
      texts.sslSuggestionProxy,
      texts.sslSuggestionLater,
    ]
  }
  if (named('unsupported_scheme') || told('unsupported scheme')) {
    return [
      texts.schemeTitle,
      texts.schemeSubtitle,
      texts.schemeSuggestionStandard,
      texts.schemeSuggestionApp,
      texts.schemeSuggestionBack,
    ]
  }
  if (named('bad_url', 'unsupported_url') || told('invalid url', 'malformed')) {
    return [
      texts.badUrlTitle,
      texts.badUrlSubtitle,
      texts.badUrlSuggestionCharacters,
      texts.badUrlSuggestionCopy,
      texts.badUrlSuggestionExpired,
    ]
  }
  if (named('connect', 'abort', 'reset', 'refused')) {
    return [
      texts.connectionTitle,
      texts.connectionSubtitle,
      texts.connectionSuggestionNetwork,
      texts.connectionSuggestionLater,
      texts.connectionSuggestionServer,
    ]
  }
  if (named('unsafe_resource')) return [texts.rawMessageTitle, message, texts.genericSuggestionHome]
  return [
    message ? texts.rawMessageTitle : texts.genericTitle,
    message || texts.genericSubtitle,
    texts.genericSuggestionNetwork,
    texts.genericSuggestionRetry,
    texts.genericSuggestionHome,
  ]
}
