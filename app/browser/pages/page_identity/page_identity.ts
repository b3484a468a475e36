import {
  type PagePluginCommandResult,
  runPagePluginCommand,
} from '../../../userscripts/runtime/plugin_commands.ts'
import type { ScriptedPage } from '../../../userscripts/runtime/scripted_page.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { nonBlank, type PageSnapshot } from './read_snapshot.ts'

const plugin = 'browser_page_identity'

/** One document of a page. Work for it ends without effect once another has taken its place. */
export interface ObservedDocument {
  readonly view: VexlanWebViewController
  readonly url: string
  isCurrent(): boolean
}

/** Asks the page what it says about itself. A tab may have no live page. */
export function requestPageSnapshot(page: ScriptedPage | undefined): Promise<PagePluginCommandResult> {
  return run(page, 'getSnapshot')
}

/** Loads an image in the page's name. */
export function fetchPageAsset(
  page: ScriptedPage | undefined,
  url: string,
): Promise<PagePluginCommandResult> {
  return run(page, 'fetchAsset', { url })
}

async function run(
  page: ScriptedPage | undefined,
  command: string,
  argument: Readonly<Record<string, string>> = {},
): Promise<PagePluginCommandResult> {
  return page
    ? runPagePluginCommand(page, { plugin, command, arguments: argument })
    : { ok: false, code: 'session_unavailable', message: 'WebView session is unavailable' }
}

export interface FetchedAsset {
  readonly bytes: Uint8Array
  readonly mimeType: string | undefined
}

/** None for an answer without an image that can be decoded. */
export function readFetchedIcon(result: PagePluginCommandResult): FetchedAsset | undefined {
  const payload = payloadOf(result)
  const bytes = decodeBase64(payload?.base64)
  return bytes && { bytes, mimeType: nonBlank(payload?.mimeType) }
}

const finalReasons = new Set<unknown>(['too_large', 'invalid_url', 'http_error'])

/** A cover that can't be had is given up; after any other failure it is reported without its bytes. */
export function readFetchedCover(result: PagePluginCommandResult): 'givenUp' | Uint8Array | undefined {
  const payload = payloadOf(result)
  if (payload?.ok === false && finalReasons.has(nonBlank(payload.reason))) return 'givenUp'
  return payload?.ok === true ? decodeBase64(payload.base64) : undefined
}

function payloadOf(result: PagePluginCommandResult): PageSnapshot | undefined {
  return result.ok && typeof result.value === 'object'
    ? ((result.value ?? undefined) as PageSnapshot)
    : undefined
}

function decodeBase64(text: unknown): Uint8Array | undefined {
  try {
    return typeof text === 'string' ? Uint8Array.fromBase64(text) : undefined
  } catch {
    return undefined
  }
}
