import { isPageAddress } from '../../../protocol/page_address.ts'
import type { NavigationAction } from '../../../protocol/web_view/web_view.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import type { WebViewEvents, WebViewQuestions } from '../../webview/web_view_events.ts'

const questions: Readonly<Record<keyof WebViewQuestions, true>> = {
  onCreateWindow: true,
  onDownloadStartRequest: true,
  onGeolocationPermissionsShowPrompt: true,
  onJsAlert: true,
  onJsBeforeUnload: true,
  onJsConfirm: true,
  onJsPrompt: true,
  onNavigationResponse: true,
  onPermissionRequest: true,
  onReceivedHttpAuthRequest: true,
  onReceivedServerTrustAuthRequest: true,
  shouldOverrideUrlLoading: true,
}

type Callback = (view: VexlanWebViewController, ...details: unknown[]) => unknown

/** Several follow and answer one page. News goes to all of them at once, a question to one after the other. */
export function joinEvents(parts: readonly Partial<WebViewEvents>[]): Partial<WebViewEvents> {
  const named = Map.groupBy(
    parts.flatMap((part) => Object.entries(part) as [string, Callback][]),
    ([name]) => name,
  )
  const joined = [...named].map(([name, entries]) => {
    const callbacks = entries.map(([, callback]) => callback)
    if (name === 'shouldOverrideUrlLoading') return [name, askWhereTo(callbacks)]
    return [name, Object.hasOwn(questions, name) ? askInTurn(callbacks) : tellAll(callbacks)]
  })
  return Object.fromEntries(joined)
}

/** What one does with the news, how long it takes and whether it fails concerns no other. */
function tellAll(callbacks: readonly Callback[]): Callback {
  return (view, ...details) => {
    for (const callback of callbacks) Promise.try(callback, view, ...details).catch(view.ignoreIfClosed)
  }
}

/** The first answer counts. Whoever fails has nothing to say. */
function askInTurn(callbacks: readonly Callback[], isStillAsked = () => true): Callback {
  return async (view, ...details) => {
    for (const callback of callbacks) {
      const answer = await Promise.try(callback, view, ...details).catch(view.ignoreIfClosed)
      if (!isStillAsked()) return undefined
      if (answer !== undefined) return answer
    }
    return undefined
  }
}

/** A page that is to go elsewhere by now needs no answer about the place before. */
function askWhereTo(callbacks: readonly Callback[]): Callback {
  let latest: NavigationAction | undefined
  return (view, details) => {
    const action = details as NavigationAction
    const isPageLeft = action.isForMainFrame && isPageAddress(action.request.url ?? '')
    if (isPageLeft) latest = action
    return askInTurn(callbacks, () => !isPageLeft || latest === action)(view, action)
  }
}
