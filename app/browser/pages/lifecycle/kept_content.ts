import type { FramePlace } from '../../../../protocol/page_views.ts'
import type { KeptDocument, LeftPage } from './left_pages.ts'
import type { PageState } from './page_state_client.ts'

interface KeptContent {
  readonly documents: readonly KeptDocument[]
  readonly frames?: readonly FramePlace[] | undefined
  readonly isAnswer?: boolean | undefined
  /** Of the other steps of the tab. */
  readonly left?: readonly LeftPage[]
}

/** What lies over the page may add what it wants to find again itself. */
export function encodePageState(
  sourceUrl: string,
  content: KeptContent & { readonly [other: string]: unknown },
): PageState {
  return {
    platform: 'android',
    schemaVersion: 1,
    stateKind: 'vexlan_webview_state',
    stateEncoding: 'raw_bytes',
    stateBytes: new TextEncoder().encode(JSON.stringify(content)),
    sourceUrl,
    persistAllowed: true,
  }
}

export function decodePageState({ stateBytes }: PageState): KeptContent {
  return JSON.parse(new TextDecoder().decode(stateBytes)) as KeptContent
}

export function isSamePageState(one: PageState | undefined, other: PageState): boolean {
  if (!one || one.sourceUrl !== other.sourceUrl || one.stateBytes.length !== other.stateBytes.length)
    return false
  return one.stateBytes.every((byte, index) => byte === other.stateBytes[index])
}
