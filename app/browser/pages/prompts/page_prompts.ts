import { atom } from 'jotai'
import { store } from '../../../platform/store.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { WebViewEvents } from '../../../webview/web_view_events.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { tabPageAnswers } from '../../tabs/page_services.ts'
import { type BrowserTabState, surfaceUrl } from '../../tabs/tab_state.ts'
import { activeTabIdProvider, activeTabProvider } from '../../workspace/workspace.ts'
import { decideServerTrust } from './certificate_prompt.tsx'
import { askToEndPage } from './hung_page_prompt.tsx'
import { showAlert, showConfirm, showPrompt } from './javascript_dialogs.tsx'
import { askToLeavePage } from './leave_page_prompt.tsx'
import type { PageHolder } from './page_holder.ts'
import { pageInTheWayOf } from './page_in_the_way.ts'
import { PagePatience } from './page_patience.ts'
import { PageQuestion } from './page_question.ts'
import { decideGeolocation, decidePermissionRequest } from './permission_prompts.tsx'
import { askToSendAgain, wouldSendAgain } from './send_again_prompt.tsx'
import { askToSignIn } from './sign_in_prompt.tsx'
import { untilNobodyTypes } from './until_nobody_types.ts'

/** Everything that a page asks of the person. */
export function answersOfPerson(holder: PageHolder): Partial<WebViewEvents> {
  let shownDocument = new AbortController()
  /** Frames that want the same one are answered together. */
  let signIns = new Map<string, ReturnType<typeof askToSignIn>>()
  const endQuestions = () => {
    shownDocument.abort()
    shownDocument = new AbortController()
    signIns = new Map()
  }
  let hung = new AbortController()
  const patience = new PagePatience()
  let maySendAgain = false
  let knowingThePlace = new Map<string, Promise<boolean>>()
  const questionOf = (page: VexlanWebViewController) =>
    new PageQuestion(holder, page, { lifetime: shownDocument.signal, patience })
  const dialogOf = (page: VexlanWebViewController) =>
    new PageQuestion(holder, page, { lifetime: shownDocument.signal, patience, holdsSite: true })
  /** Not the page's wish, or one that the person has asked for. */
  const plainQuestionOf = (page: VexlanWebViewController, lifetime = shownDocument.signal) =>
    new PageQuestion(holder, page, { lifetime })
  /** Nobody is kept by a page that asks on. */
  const isDismissed = () => holder.isLeaving
  return {
    onNavigationRequest: (_, action) => patience.onNavigation(action),
    shouldOverrideUrlLoading: (page, action) => {
      if (!wouldSendAgain(action)) return undefined
      const isAgreed = maySendAgain
      maySendAgain = false
      if (isAgreed) return undefined
      // The engine waits for an answer only as long as a program needs for one, so the page is loaded anew after it.
      void askToSendAgain(plainQuestionOf(page)).then((isSending) => {
        maySendAgain = isSending
        if (isSending) void page.reload()
      })
      return 'CANCEL'
    },
    onLeaving: endQuestions,
    onLoadStart: endQuestions,
    onPageCommitVisible: () => {
      endQuestions()
      knowingThePlace = new Map()
    },
    onJsAlert: (page, request) => (isDismissed() ? undefined : showAlert(dialogOf(page), request)),
    onJsConfirm: (page, request) => (isDismissed() ? undefined : showConfirm(dialogOf(page), request)),
    onJsPrompt: (page, request) => (isDismissed() ? undefined : showPrompt(dialogOf(page), request)),
    onGeolocationPermissionsShowPrompt: (page, origin) =>
      decideGeolocation(questionOf(page), origin, knowingThePlace),
    onPermissionRequest: (page, request) => decidePermissionRequest(questionOf(page), request),
    onReceivedServerTrustAuthRequest: (page, challenge) => decideServerTrust(questionOf(page), challenge),
    onReceivedHttpAuthRequest: (page, request) => {
      // Who has entered something wrong wants to get in.
      const question = request.previousFailureCount > 0 ? plainQuestionOf(page) : questionOf(page)
      const place = JSON.stringify(request.protectionSpace)
      const asked = signIns
      return asked.getOrInsertComputed(place, () =>
        askToSignIn(question, request).finally(() => asked.delete(place)),
      )
    },
    onJsBeforeUnload: async (page) => {
      const question = plainQuestionOf(page)
      const answer = await askToLeavePage(question)
      // Who has asked for something else meanwhile still wants that.
      if (answer.action === 'CANCEL' && !question.isOver) holder.stay()
      return answer
    },
    onRenderProcessUnresponsive: async (page) => {
      hung = new AbortController()
      const question = plainQuestionOf(page, hung.signal)
      const other = await pageInTheWayOf(page)
      await untilNobodyTypes()
      page.drawAnew()
      if (await askToEndPage(question, other)) await (other?.endScript() ?? page.terminate())
    },
    onRenderProcessResponsive: () => hung.abort(),
    onRenderProcessGone: () => {
      hung.abort()
      endQuestions()
    },
  }
}

tabPageAnswers.add('prompts', (tab) => answersOfPerson(holderOf(tab)))

export function holderOf(tab: BrowserTabRuntime): PageHolder {
  const isInFrontProvider = atom((get) => get(activeTabIdProvider) === tab.id)
  const isSiteInFrontProvider = atom(
    (get) => !get(isInFrontProvider) && roughSite(get(activeTabProvider)) === roughSite(tab.state),
  )
  return {
    isInFrontProvider,
    isSiteInFrontProvider,
    isPrivate: tab.isPrivate,
    get pageLifetime() {
      return tab.pageLifetime
    },
    get isLeaving() {
      return tab.navigation.isLeaving
    },
    isSeen(page) {
      const isInFront = tab.page === page && store.get(isInFrontProvider)
      return isInFront && (page.isShown || tab.state.error !== undefined)
    },
    async untilInFront(lifetime, holdsSite) {
      const { promise, resolve } = Promise.withResolvers<boolean>()
      const look = () => {
        if (store.get(isInFrontProvider)) resolve(true)
        else if (holdsSite && store.get(isSiteInFrontProvider)) resolve(false)
      }
      const end = store.sub(activeTabProvider, look)
      lifetime.addEventListener('abort', () => resolve(false), { once: true })
      look()
      const isInFront = await promise
      end()
      return isInFront
    },
    stay: () => tab.navigation.stop(),
  }
}

/** Takes some sites for one that are not, never the other way round. */
function roughSite(tab: BrowserTabState | undefined): string | undefined {
  return tab && URL.parse(surfaceUrl(tab))?.hostname.split('.').slice(-2).join('.')
}
