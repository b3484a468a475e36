import { isLocalHost } from '../../../protocol/local_addresses.ts'
import type { WebResourceError, WebResourceRequest } from '../../../protocol/web_view/web_view.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import type { PageEnd } from '../tabs/load_failure.ts'

interface FailedLoad {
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
  /** What the person can do about it beside trying again. */
  readonly remedy?: Remedy | undefined
  /** Technical, for whoever is asked for help. */
  readonly details: readonly string[]
}

export type Remedy = 'signInToNetwork' | 'forgetCookies' | 'backToForm'

/** Those that are open to the tab. */
export type Remedies = Readonly<Partial<Record<Remedy, (() => void) | undefined>>>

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
  const isOfForm = failed.endedBy === 'sleep' || failed.endedBy === 'answered'
  const remedyOfEnd = isOfForm ? 'backToForm' : undefined
  const remedy = failed.endedBy ? remedyOfEnd : remedyFor(code, description, url)
  if (remedy === 'signInToNetwork') {
    hints.push(
      pair(
        '需要先登录的网络（例如酒店或列车上的网络）也会这样。',
        'A network that wants you to sign in first, as in a hotel or a train, looks like this too.',
      ),
    )
  }
  return { title, message, code, hints, remedy, details: details.filter((line) => !!line) as string[] }
}

/** A network that wants a sign-in first lets no connection through, or answers in the place of every server. */
function remedyFor(code: string | undefined, description: string, url = ''): Remedy | undefined {
  if (code === 'TOO_MANY_REDIRECTS') return 'forgetCookies'
  const looksLikeIt =
    /^ERR_(CERT_(COMMON_NAME|AUTHORITY)_INVALID|(CONNECTION_)?TIMED_OUT|CONNECTION_(REFUSED|RESET|CLOSED)|SSL_PROTOCOL_ERROR)$/
  const isFar = !isLocalHost(URL.parse(url)?.hostname ?? 'localhost')
  return isFar && looksLikeIt.test(description) ? 'signInToNetwork' : undefined
}

type Explanation = readonly [title: string, message: string, ...hints: string[]]

function explainEnd(endedBy: PageEnd): Explanation {
  if (endedBy === 'sleep') {
    return [
      pair('表单可能没有提交成功', 'The Form May Not Have Been Sent'),
      pair(
        '提交时连接失败，没有收到答复。',
        'The connection failed when you sent it, and no answer has come.',
      ),
      pair('请回到表单再次提交。', 'Go back to the form and send it once more.'),
      pair(
        '如果重复提交会有影响（例如订单），请先在网站上查看是否已经送达。',
        'If sending it twice would do harm, as with an order, look on the website first whether it has arrived.',
      ),
    ]
  }
  if (endedBy === 'answered') {
    return [
      pair('此表单已经提交过', 'You Have Already Sent This Form'),
      pair(
        '网站已经答复，但答复的网页没有保存下来。',
        'The website has answered, but that page could not be kept.',
      ),
      pair('返回表单可以查看提交的内容。', 'Go back to the form to see what you have sent.'),
      pair(
        '再次提交会重复同样的操作，例如重复下单或重复申请。',
        'Sending it again does the same a second time, as with an order or an application.',
      ),
      pair(
        '如果它只是多个步骤中的一步，请再次提交以继续。',
        'If it was only one of several steps, send it again to go on.',
      ),
    ]
  }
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
    case 407:
      return [
        pair('代理服务器需要登录', 'Sign In to the Proxy'),
        pair('没有用户名和密码，代理服务器不放行。', 'It lets nobody through without a name and a password.'),
        pair('重试即可输入。', 'Retry to enter them.'),
        pair('如果不知道，请询问网络管理员。', 'If you do not know them, ask whoever runs this network.'),
        texts.httpSuggestionLater,
      ]
  }
  const kind = statusCode >= 600 ? 'httpUnexpected' : statusCode >= 500 ? 'http5xx' : 'http4xx'
  return [texts[`${kind}Title`], texts[`${kind}Subtitle`], ...hints]
}

/** By the engine's names for what is wrong with a certificate. */
function explainCertificate(reason: string): Explanation | undefined {
  const texts = currentTranslations().browser.loadError
  switch (reason) {
    case 'ERR_CERT_DATE_INVALID':
      return [
        texts.sslTitle,
        pair(
          '此网站的证书已过期或尚未生效。',
          "This website's certificate has expired, or is not valid yet.",
        ),
        texts.sslSuggestionTime,
        pair(
          '如果日期和时间正确，只有网站所有者能更新证书。',
          'If they are, only the website owner can renew it.',
        ),
      ]
    case 'ERR_CERT_COMMON_NAME_INVALID':
      return [
        texts.sslTitle,
        pair('此证书属于另一个网站。', 'The certificate belongs to another website.'),
        texts.dnsSuggestionAddress,
        texts.sslSuggestionLater,
      ]
    case 'ERR_CERT_AUTHORITY_INVALID':
      return [
        texts.sslTitle,
        pair(
          '没有受此设备信任的机构为此网站担保。',
          'Nobody that this device trusts vouches for this website.',
        ),
        texts.sslSuggestionProxy,
        texts.sslSuggestionLater,
      ]
    case 'ERR_CERT_REVOKED':
      return [
        texts.sslTitle,
        pair('此网站的证书已被吊销。', "This website's certificate has been withdrawn."),
        texts.sslSuggestionLater,
      ]
  }
  return undefined
}

function explain(code = '', description: string, message: string): Explanation {
  const texts = currentTranslations().browser.loadError
  const named = (...parts: string[]) => parts.some((part) => code.toLowerCase().includes(part))
  const told = (...parts: string[]) => parts.some((part) => description.toLowerCase().includes(part))
  const certificate = explainCertificate(description)
  if (certificate) return certificate
  if (description === 'ERR_CACHE_MISS') {
    return [
      pair('需要重新提交表单', 'The Form Would Have to Be Sent Again'),
      pair(
        '此网页是对表单的答复，没有可供显示的副本。',
        'This page is the answer to a form, and there is no copy of it to show.',
      ),
      pair(
        '表单此前是否已送达，只有网站知道。',
        'Only the website knows whether the form has reached it before.',
      ),
      pair('“重试”会先询问，再重新提交。', '“Retry” asks first, then sends it once more.'),
    ]
  }
  if (code === 'TOO_MANY_REDIRECTS') {
    return [
      pair('重定向过多', 'Too Many Redirects'),
      pair('此网站一直在页面之间来回跳转。', 'The website keeps leading from one page to the next.'),
      pair(
        '原因通常是此网站保存的 Cookie。删除后可能需要重新登录此网站。',
        'Cookies that it has stored are the usual reason. Without them, you may have to sign in there again.',
      ),
      texts.httpSuggestionLater,
    ]
  }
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
