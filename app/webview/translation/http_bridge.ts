import { atom } from 'jotai'
import type { PageFrame } from '../../../protocol/page_world.ts'
import { store } from '../../platform/store.ts'
import { isObject } from '../../settings/preferences/preference_formats.ts'
import { logError } from '../../telemetry/app_logger.ts'
import { WebViewPluginHttpClient } from '../../userscripts/runtime/http_client.ts'
import type { ScriptedPage } from '../../userscripts/runtime/scripted_page.ts'

/** The hosts of the translation service in use. Nothing else is ever asked on behalf of a page. */
export const translationHostsProvider = atom<readonly string[]>([])

type Reply =
  | { readonly ok: true; readonly response?: Readonly<Record<string, unknown>> }
  | { readonly ok: false; readonly error: string }

/** Carries the requests of the translation script in a page to its service. The answer ends those under way. */
export function serveTranslationHttp(page: ScriptedPage): () => void {
  const client = new WebViewPluginHttpClient()
  page.onPageMessage('vexlan_webview_plugin_translation_http', (message, frame) =>
    handleTranslationHttpRequest(client, message, frame),
  )
  page.onPageMessage('vexlan_webview_plugin_translation_http_cancel', (message) =>
    cancelTranslationHttpRequest(client, message),
  )
  return () => client.dispose()
}

/** Whatever goes wrong is an answer for the script. */
export async function handleTranslationHttpRequest(
  client: Pick<WebViewPluginHttpClient, 'send'>,
  message: unknown,
  { isMainFrame }: Pick<PageFrame, 'isMainFrame'>,
): Promise<Reply> {
  try {
    if (!isMainFrame) throw new Error('Translation HTTP requests come from the page, not from a frame in it.')
    if (!isObject(message)) throw new Error('Translation HTTP request must be a map.')
    const url = requireText(message, 'url')
    checkTranslationUrl(new URL(url))
    const { status, headers, body } = await client.send({
      id: requireText(message, 'requestId'),
      url,
      method: requireText(message, 'method').toUpperCase(),
      headers: translationHttpHeaders(message.headers),
      body: translationHttpBody(message.body),
      checkUrl: checkTranslationUrl,
    })
    return { ok: true, response: { status, headers, body: new TextDecoder().decode(body) } }
  } catch (error) {
    const scope = 'WebViewPluginTranslationHttpTransport'
    logError('translation_http_request_failed', error, scope)
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}

export function cancelTranslationHttpRequest(
  client: Pick<WebViewPluginHttpClient, 'cancel'>,
  message: unknown,
): Reply {
  if (!isObject(message)) return { ok: false, error: 'Translation HTTP cancel request must be a map.' }
  if (typeof message.requestId !== 'string' || message.requestId === '') {
    return { ok: false, error: 'Translation HTTP cancel requestId is required.' }
  }
  client.cancel(message.requestId)
  return { ok: true }
}

function checkTranslationUrl({ protocol, hostname, href }: URL): void {
  if (protocol !== 'https:' && protocol !== 'http:') {
    throw new Error(`Translation HTTP request only supports http and https: ${href}`)
  }
  if (!store.get(translationHostsProvider).includes(hostname)) {
    throw new Error(`${hostname} is not the translation service.`)
  }
}

function requireText(message: Readonly<Record<string, unknown>>, key: string): string {
  const value = message[key]
  if (typeof value !== 'string' || value.trim() === '')
    throw new Error(`Translation HTTP ${key} is required.`)
  return value.trim()
}

function translationHttpHeaders(headers: unknown): Readonly<Record<string, string>> {
  if (headers === undefined || headers === null) return {}
  if (!isObject(headers)) throw new Error('Translation HTTP headers must be a map.')
  return Object.fromEntries(
    Object.entries(headers).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  )
}

function translationHttpBody(body: unknown): Uint8Array {
  if (body === undefined || body === null) return new Uint8Array()
  if (typeof body !== 'string') throw new Error('Translation HTTP request body must be a string.')
  return new TextEncoder().encode(body)
}
