import { type UserScriptHttpEvent, undeclaredHost } from '../../../protocol/user_script_world.ts'
import {
  apply,
  bare,
  defineProperty,
  isA,
  isBlob,
  parseJson,
  readObject,
  SafeParser,
  textOf,
} from './built_ins.ts'
import type { ScriptLink } from './link.ts'

type Callback = (response: unknown) => void
type Details = Readonly<Record<string, unknown>>
type Running = (event: HttpEvent) => void

/** As it reaches the script's world. */
export type HttpEvent = Omit<UserScriptHttpEvent, 'part'> & {
  /** With the first event of a whole answer: as it was asked for. */
  readonly text?: string
  readonly bytes?: ArrayBuffer | Blob
}

const { startsWith: begins } = String.prototype
const parseDocument = DOMParser.prototype.parseFromString
const { forEach: eachField, has: hasField } = FormData.prototype
const { toString: queryText, has: hasQuery } = URLSearchParams.prototype

/** `GM_xmlhttpRequest` and `GM_download`: the browser asks, and tells the script what comes of it. */
export function openRequests(link: ScriptLink) {
  const running: Record<string, Running | undefined> = bare({})
  let lastRequest = 0
  const { runAt, fileName } = link.beginning
  const tellFailure = (error: string | null) => link.ask('Ran', bare({ runAt, error }))

  function send(given: Details, ended?: (type: string, response: unknown) => void): { abort: () => void } {
    const details = bare({ ...given })
    const id = textOf(++lastRequest)
    const responseType = textOf(details.responseType ?? '')
    const upload = bare({ ...(details.upload as Details | undefined) })
    let body: unknown = responseType ? null : ''
    let text = ''
    running[id] = (event) => {
      const { type, readyState, status, statusText, responseHeaders, finalUrl } = event
      if (event.bytes) body = event.bytes
      if (event.text !== undefined) {
        text = event.text
        body = readText(text, responseType, event.contentType)
      }
      const response = {
        ...{ readyState, status, statusText, responseHeaders, finalUrl, response: body, responseText: text },
        ...{ loaded: event.loaded, total: event.total, lengthComputable: event.lengthComputable },
        context: details.context,
        error: event.error ?? undefined,
      }
      defineProperty(
        response,
        'responseXML',
        responseType === 'document' ? bare({ value: body }) : lazyDocument(text, event.contentType),
      )
      const callback = (event.upload ? upload : details)[`on${type}`]
      if (type === 'loadend' && !event.upload) delete running[id]
      // Whoever waits for it in vain is told where the script's other errors are, if this names the script.
      if (ended && event.error !== null)
        defineProperty(response, 'stack', bare({ value: `${fileName}: ${event.error}` }))
      if (!event.upload) ended?.(type, response)
      const isHeard = typeof callback === 'function'
      // What a script hears of a site that its header lacks helps nobody: only the person can add it.
      const isForPerson = isHeard ? apply(begins, event.error ?? '', [undeclaredHost]) : !ended
      if (type === 'error' && !event.upload && isForPerson) tellFailure(event.error)
      if (isHeard) apply(callback as Callback, response, [response])
    }
    const asked = bare({
      id,
      url: isBlob(details.url) ? 'blob:' : textOf(details.url),
      method: details.method === undefined ? 'GET' : textOf(details.method),
      headers: bare({ ...(details.headers as Details | undefined) }),
      user: details.user,
      password: details.password,
      anonymous: details.anonymous === true,
      timeout: details.timeout,
      overrideMimeType: details.overrideMimeType,
      responseType,
      fileName: details.fileName,
    })
    const fail = (error: string) => {
      const failed = { id, upload: false, readyState: 4, status: 0, statusText: '', responseHeaders: '' }
      const nothing = { loaded: 0, total: 0, lengthComputable: false, contentType: '', finalUrl: '' }
      const event = { ...failed, ...nothing }
      running[id]?.({ ...event, type: 'error', error })
      running[id]?.({ ...event, type: 'loadend', error: null })
    }
    const ask = (body: unknown) =>
      link.ask('HttpRequest', bare({ ...asked, body: toCloneable(body) }), (error) => {
        if (error !== null) fail(error)
      })
    if (details.fileName === undefined || apply(begins, asked.url, ['blob:']) === false)
      ask(details.data ?? null)
    else if (isBlob(details.url)) ask(details.url)
    else {
      const known = link.objectAt?.(asked.url)
      if (known) ask(known)
      else readObject(asked.url, ask, () => fail(`Not readable: ${asked.url}`))
    }
    return { abort: () => link.ask('AbortRequest', id) }
  }

  return {
    send,
    download: (given: unknown, name: unknown, ended?: (type: string, response: unknown) => void) => {
      const isAddress = typeof given !== 'object' || isBlob(given)
      const details = isAddress ? { url: given, name } : (given as Details)
      const own = bare({ ...details })
      return send({ ...own, fileName: textOf(own.name ?? '') }, ended)
    },
    take: (event: HttpEvent): void => running[event.id]?.(event),
  }
}

/** A form can't travel as it is. */
function toCloneable(body: unknown): unknown {
  if (isA(hasField, body)) {
    const form: unknown[] = []
    let length = 0
    apply(eachField, body, [
      (value: unknown, name: string) =>
        defineProperty(form, length++, bare({ value: { name, value }, enumerable: true })),
    ])
    return bare({ form })
  }
  return isA(hasQuery, body) ? bare({ query: apply(queryText, body, []) }) : body
}

function readText(text: string, responseType: string, contentType: string): unknown {
  try {
    if (responseType === 'json') return parseJson(text)
    return responseType === 'document' ? toDocument(text, contentType) : text
  } catch {
    return null
  }
}

function toDocument(text: string, contentType: string): unknown {
  const type = /xml/.test(contentType) && !/html/.test(contentType) ? 'text/xml' : 'text/html'
  return apply(parseDocument, new SafeParser(), [text, type])
}

/** Few scripts want it, and to read a long page takes its time. */
function lazyDocument(text: string, contentType: string): PropertyDescriptor {
  let read: unknown
  const get = () => {
    if (read === undefined) read = text && /xml|html/.test(contentType) ? toDocument(text, contentType) : null
    return read
  }
  return bare({ get, enumerable: true, configurable: true })
}
