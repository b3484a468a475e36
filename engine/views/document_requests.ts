import type { CDPSession, Protocol } from 'puppeteer-core'
import type { ProxyLogins } from '../../host/proxy_logins.ts'
import type { KeptAnswer } from '../../protocol/kept_answers.ts'
import { openingName } from '../../protocol/opening_address.ts'
import { isPageAddress } from '../../protocol/page_address.ts'
import { pageViewEvents, pageViewQuestions } from '../../protocol/page_views.ts'
import type {
  NavigationAction,
  NavigationActionPolicy,
  NavigationResponsePolicy,
  NavigationType,
  URLRequest,
} from '../../protocol/web_view/web_view.ts'
import type { ExtensionRuntime } from '../extension_runtime/extension_runtime.ts'
import { mayFilter } from '../extension_runtime/families/filter_rules.ts'
import { isPdf, isRestricted, linkToDocument } from './framed_documents.ts'
import type { LiveFrame } from './frames.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { toEntries } from './loads.ts'
import { encodeText } from './older_letters.ts'
import { describeProtectionSpace } from './protection_space.ts'
import { ResponseHeaders } from './response_headers.ts'
import { longestCopyBytes } from './shown_file.ts'

type Paused = Protocol.Fetch.RequestPausedEvent

/** How long a program in the window may think about a navigation. Then the engine goes on as if nobody had asked. */
const programLimitMs = 10_000

/**
 * Everything that is decided about a document of a view before any of it is shown: first the request, then the
 * server's answer. Both wait here for the window.
 */
export class DocumentRequests {
  readonly #engine: CDPSession
  readonly #proxyLogins: ProxyLogins
  readonly #extensions: ExtensionRuntime
  /** Requests whose answers are to be saved, whatever they are. */
  readonly #toSave = new Set<string>()
  /** How often a name and a password were entered for a request. */
  readonly #refusedEntries = new Map<string, number>()

  constructor(engine: CDPSession, proxyLogins: ProxyLogins, extensions: ExtensionRuntime) {
    this.#engine = engine
    this.#proxyLogins = proxyLogins
    this.#extensions = extensions
  }

  async onPaused(view: LiveView, paused: Paused): Promise<void> {
    const isAnswer = paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined
    const decided = isAnswer ? this.#decideAnswer(view, paused) : this.#decideRequest(view, paused)
    // The page or the person may have given the navigation up while it waited.
    await decided.catch(ignoreIfGone)
  }

  async onAuthRequired(view: LiveView | undefined, event: Protocol.Fetch.AuthRequiredEvent): Promise<void> {
    const { requestId, authChallenge, request } = event
    const previousFailureCount = this.#refusedEntries.get(requestId) ?? 0
    const protectionSpace = describeProtectionSpace(authChallenge, request.url)
    const question = { protectionSpace, previousFailureCount }
    const proxy = authChallenge.source === 'Proxy' ? authChallenge.origin : undefined
    const known = previousFailureCount === 0 && proxy ? this.#proxyLogins.known(proxy) : undefined
    const asked = known
      ? [known]
      : [view?.ask(pageViewQuestions.onReceivedHttpAuthRequest, question).catch(() => undefined)]
    // Several pages wait at the same door: one answer opens it for all.
    const entered = await Promise.race(proxy ? [...asked, this.#proxyLogins.next(proxy)] : asked)
    if (entered && proxy) this.#proxyLogins.note(proxy, entered)
    if (entered) this.#refusedEntries.set(requestId, previousFailureCount + 1)
    const authChallengeResponse = entered
      ? ({ response: 'ProvideCredentials', ...entered } as const)
      : ({ response: 'CancelAuth' } as const)
    await this.#engine
      .send('Fetch.continueWithAuth', { requestId, authChallengeResponse })
      .catch(ignoreIfGone)
  }

  async #decideRequest(view: LiveView, paused: Paused): Promise<void> {
    const { requestId, request } = paused
    if (paused.frameId === view.targetId && (await view.firstDocument.isWorthAnotherStart(request))) {
      // Nobody has heard of the request yet.
      await this.#refuse(requestId)
      return view.firstDocument.startAgain(request)
    }
    const kept = await view.keptAnswers?.take(paused)
    const place = request.method === 'GET' ? await view.returningFrames.takePlace(paused.frameId) : undefined
    if (place !== undefined) return this.#leadTo(requestId, place)
    const action = describeNavigation(view, paused)
    const policy = await decideRequest(view, paused, kept ? asStepToAnswer(action) : action)
    if (policy === 'CANCEL') return this.#refuse(requestId)
    if (kept) return this.#giveKept(view, paused, kept)
    const changes = view.loads.changesTo(paused)
    const { url: location, headers } = (await this.#changesOfExtensions(view, paused, changes.headers)) ?? {}
    if (location !== undefined) return this.#leadTo(requestId, location)
    if (policy === 'DOWNLOAD') this.#toSave.add(requestId)
    await this.#engine.send('Fetch.continueRequest', {
      requestId,
      ...changes,
      ...(headers && { headers: toEntries(headers) }),
    })
  }

  async #decideAnswer(view: LiveView, paused: Paused): Promise<void> {
    const { requestId, responseStatusCode } = paused
    this.#refusedEntries.delete(requestId)
    const isSaved = this.#toSave.delete(requestId)
    const policy = await decideAnswer(view, paused)
    if (policy === 'CANCEL') return this.#refuse(requestId)
    const headers = new ResponseHeaders(paused.responseHeaders)
    if (responseStatusCode && (isSaved || policy === 'DOWNLOAD')) {
      // Changed headers lose the letters of a name that aren't UTF-8.
      if (headers.isToSave) await this.#engine.send('Fetch.continueRequest', { requestId })
      else await this.#engine.send('Fetch.continueResponse', { requestId, ...asAttachment(paused) })
    } else {
      const { frameId, request } = paused
      const isFramed = responseStatusCode === 200 && frameId !== view.targetId
      if (isFramed && isPdf(headers) && (await isRestricted(view, frameId).catch(() => false))) {
        const url = request.url + (request.urlFragment ?? '')
        await this.#engine.send('Fetch.fulfillRequest', { requestId, ...linkToDocument(url, headers) })
        return
      }
      if (bringsPage(paused)) {
        view.keptAnswers?.note(paused)
        await preparePage(view, paused)
        await this.#holdContent(view, paused, headers)
      }
      await this.#engine.send('Fetch.continueRequest', { requestId })
    }
  }

  /** The page is at its own address, with the rights that its server had given it. */
  async #giveKept(view: LiveView, paused: Paused, kept: KeptAnswer): Promise<void> {
    const { requestId, frameId, request } = paused
    const frame = view.frames.get(frameId)
    const url = request.url + (request.urlFragment ?? '')
    const headers = new ResponseHeaders([...kept.headers])
    if (frame) frame.answer = { url, method: 'POST', headers, isFramed: false }
    await preparePage(view, paused)
    await this.#engine.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: kept.status,
      responseHeaders: [...kept.headers],
      body: encodeText(kept.text, headers.charset).toString('base64'),
    })
  }

  /** The engine keeps no copy of what a form has brought, and nobody wants to send that again for the same file. */
  async #holdContent(
    view: LiveView,
    { requestId, frameId, request }: Paused,
    headers: ResponseHeaders,
  ): Promise<void> {
    const { answer } = view.frames.get(frameId) ?? {}
    if (request.method === 'GET' || frameId !== view.targetId || !answer) return
    if (!isShortFile(headers) && !view.keptAnswers?.lacksText(headers)) return
    const held = await this.#engine.send('Fetch.getResponseBody', { requestId }).catch(() => undefined)
    if (held) answer.content = Buffer.from(held.body, held.base64Encoded ? 'base64' : 'utf8')
  }

  /** The first page of a view can be quicker than the filters of extensions. Most people have none. */
  async #changesOfExtensions(
    view: LiveView,
    { frameId, request }: Paused,
    entries = toEntries(request.headers),
  ): Promise<URLRequest | undefined> {
    const isFirst = !/^https?:/.test(view.address) || openingName(view.address) !== undefined
    if (!isFirst || frameId !== view.targetId) return undefined
    if (!(await this.#extensions.running()).values().some(mayFilter)) return undefined
    const { url, method } = request
    const headers = Object.fromEntries(entries.map(({ name, value }) => [name, value]))
    return inTime(view.ask(pageViewQuestions.changesToFirst, { url, method, headers }))
  }

  async #leadTo(requestId: string, location: string): Promise<void> {
    const responseHeaders = [{ name: 'Location', value: location }]
    await this.#engine.send('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders })
  }

  async #refuse(requestId: string): Promise<void> {
    await this.#engine.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
  }
}

/** Before any of it is there. */
async function preparePage(view: LiveView, { frameId, request }: Paused): Promise<void> {
  const prepared = [view.contentScripts?.prepare(frameId, request.url)]
  if (frameId === view.targetId) {
    view.settings.enterPage()
    prepared.push(view.keptSession?.prepare(request.url))
    prepared.push(view.installedScripts?.prepare(request.url + (request.urlFragment ?? '')))
  }
  await Promise.all(prepared)
}

function asAttachment({ responseStatusCode: responseCode, responseHeaders = [] }: Paused) {
  const isDisposition = ({ name }: Protocol.Fetch.HeaderEntry) => name.toLowerCase() === 'content-disposition'
  const given = responseHeaders.find(isDisposition)?.value ?? ''
  const value = /^\s*attachment\b/i.test(given) ? given : given.replace(/^[^;]*/, 'attachment')
  const others = responseHeaders.filter((header) => !isDisposition(header))
  return { responseCode, responseHeaders: [...others, { name: 'Content-Disposition', value }] }
}

/** For whoever follows the tab, the page is what it was, and nothing is sent. */
function asStepToAnswer(action: NavigationAction): NavigationAction {
  return { ...action, navigationType: 'BACK_FORWARD', request: { ...action.request, method: 'POST' } }
}

async function decideRequest(
  view: LiveView,
  paused: Paused,
  action: NavigationAction,
): Promise<NavigationActionPolicy> {
  if (!action.isRedirect && !(await view.departures.mayLeave(paused.frameId))) return 'CANCEL'
  const refused = view.settings.current.regexToCancelSubFramesLoading
  if (!action.isForMainFrame && refused && new RegExp(refused).test(action.request.url ?? '')) return 'CANCEL'
  if (action.isForMainFrame) view.settings.isPageComing = true
  if (!view.settings.current.useShouldOverrideUrlLoading) return 'ALLOW'
  return (await inTime(view.ask(pageViewQuestions.shouldOverrideUrlLoading, action))) ?? 'ALLOW'
}

async function decideAnswer(view: LiveView, paused: Paused): Promise<NavigationResponsePolicy> {
  const { responseStatusCode: statusCode, responseStatusText: reasonPhrase, request, frameId } = paused
  if (statusCode === undefined) return 'ALLOW'
  const headers = new ResponseHeaders(paused.responseHeaders)
  const url = request.url + (request.urlFragment ?? '')
  const isForMainFrame = frameId === view.targetId
  const frame = view.frames.get(frameId)
  if (frame) frame.answer = { url, method: request.method, headers, isFramed: !isForMainFrame }
  const location = statusCode >= 300 && statusCode < 400 && URL.parse(headers.all.location ?? '', url)?.href
  if (location) {
    if (isPageAddress(location)) return 'ALLOW'
    // The engine would show an error page for another program's address.
    const action = describeNavigation(view, paused)
    const redirect = { ...action, isRedirect: true, request: { url: location } }
    void view.ask(pageViewQuestions.shouldOverrideUrlLoading, redirect)
    return 'CANCEL'
  }
  if (statusCode >= 400) {
    view.tell(pageViewEvents.receivedHttpError, {
      request: { url, method: request.method, isForMainFrame },
      response: {
        contentEncoding: headers.charset,
        contentType: headers.mimeType,
        headers: headers.all,
        reasonPhrase,
        statusCode,
      },
    })
  }
  if (!view.settings.current.useOnNavigationResponse) return 'ALLOW'
  const answer = {
    canShowMIMEType: isShown(headers),
    isForMainFrame,
    response: {
      expectedContentLength: headers.length,
      headers: headers.all,
      mimeType: headers.mimeType,
      statusCode,
      textEncodingName: headers.charset,
      url,
    },
  }
  const policy = await inTime(view.ask(pageViewQuestions.onNavigationResponse, answer))
  // A window that is too busy to answer still wants to read the document once it can.
  return policy ?? (isForMainFrame && isPdf(headers) ? 'DOWNLOAD' : 'ALLOW')
}

/** A guess for the window's eyes: in the end the engine looks at the content too. */
function isShown({ isToSave, mimeType = 'text/html' }: ResponseHeaders): boolean {
  const shownTypes = /^(text|image|audio|video)\/|^application\/(json|pdf|xml|xhtml\+xml|javascript)$/
  return !isToSave && shownTypes.test(mimeType)
}

/** A text without a length may go on for hours. */
function isShortFile({ mimeType = '', length }: ResponseHeaders): boolean {
  if (length < 0) return mimeType.startsWith('image/')
  const isFile = /^image\/|^(text|application)\/(plain|json|xml)$/.test(mimeType)
  return isFile && length <= longestCopyBytes
}

/** After any other answer the page from before stays. */
function bringsPage({ responseStatusCode = 0, responseHeaders }: Paused): boolean {
  const isEmpty = responseStatusCode === 204 || responseStatusCode === 205
  const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400
  return !isEmpty && !isRedirect && isShown(new ResponseHeaders(responseHeaders))
}

function describeNavigation(
  view: LiveView,
  { request, frameId, redirectedRequestId }: Paused,
): NavigationAction {
  const frame = view.frames.get(frameId)
  const isForMainFrame = frameId === view.targetId
  const described = { isMainFrame: isForMainFrame, securityOrigin: securityOrigin(frame) }
  return {
    hasGesture: frame?.hasGesture ?? false,
    isForMainFrame,
    isRedirect: redirectedRequestId !== undefined,
    navigationType: navigationType(frame),
    request: {
      url: request.url + (request.urlFragment ?? ''),
      method: request.method,
      headers: request.headers,
    },
    sourceFrame: frame?.reason && described,
    targetFrame: described,
  }
}

function navigationType({ reason, kind = 'differentDocument' }: Partial<LiveFrame> = {}): NavigationType {
  if (kind.startsWith('reload')) return 'RELOAD'
  if (kind === 'restoreWithPost') return 'FORM_RESUBMITTED'
  if (kind.startsWith('history') || kind === 'restore') return 'BACK_FORWARD'
  if (reason === 'anchorClick') return 'LINK_ACTIVATED'
  return reason?.startsWith('formSubmission') ? 'FORM_SUBMITTED' : 'OTHER'
}

function securityOrigin(
  frame: LiveFrame | undefined,
): { host: string; port: number; protocol: string } | undefined {
  const origin = URL.parse(frame?.document.origin ?? '')
  if (!origin) return undefined
  const protocol = origin.protocol.slice(0, -1)
  return { host: origin.hostname, port: Number(origin.port || (protocol === 'https' ? 443 : 80)), protocol }
}

/** Neither a slow nor a failing program in the window stops a page from loading. */
async function inTime<T>(answer: Promise<T>): Promise<T | undefined> {
  const late = Promise.withResolvers<undefined>()
  const timer = setTimeout(() => late.resolve(undefined), programLimitMs)
  try {
    return await Promise.race([answer.catch(() => undefined), late.promise])
  } finally {
    clearTimeout(timer)
  }
}
