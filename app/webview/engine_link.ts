import { type PageQuestion, pageViewEvents, pageViewQuestions } from '../../protocol/page_views.ts'
import type { ChannelMethod } from '../../protocol/wire/wire.ts'
import { callHost, serveHost } from '../platform/host_channels.ts'
import type { PageEvents } from './page_events.ts'

/** What the engine tells and asks, brought to the page that it names. */
const pages = new Map<number, PageEvents>()

export function linkPage(viewId: number, events: PageEvents): void {
  pages.set(viewId, events)
}

export function unlinkPage(viewId: number): void {
  pages.delete(viewId)
}

function follow<T extends { readonly viewId: number }>(
  event: ChannelMethod<T, void>,
  handle: (page: PageEvents, news: T) => void,
): void {
  serveHost(event, (news) => {
    const page = pages.get(news.viewId)
    if (page) handle(page, news)
  })
}

function answer<T, G>(
  { asked, answered }: PageQuestion<T, G>,
  respond: (page: PageEvents, value: T) => G | undefined | Promise<G | undefined>,
): void {
  serveHost(asked, async ({ viewId, question, value }) => {
    const page = pages.get(viewId)
    try {
      await callHost(answered, { question, ...(page && { answer: await respond(page, value) }) })
    } catch (error) {
      // A script of ours in the page hears of it itself.
      if (asked !== pageViewQuestions.pageAsk.asked) page?.tellFailure(error)
      await callHost(answered, { question, error: String((error as Error).message) })
    }
  })
}

follow(pageViewEvents.opened, (page) => page.tellOpened())
follow(pageViewEvents.wentBack, (page) => page.tellBack())
follow(pageViewEvents.brokeOff, (page, { url }) => page.loads.breakOff(url))
follow(pageViewEvents.receivedHttpError, (page, { request, response }) =>
  page.tellHttpError(request, response),
)
follow(pageViewEvents.fileBegun, (page, { url }) => page.offerBegunFile(url))
follow(pageViewEvents.findResultReceived, (page, result) => page.tellFindResult(result))
follow(pageViewEvents.scaled, (page, { scale }) => page.drawAt(scale))
follow(pageViewEvents.matchesPlaced, (page, marks) => page.markMatches(marks))
follow(pageViewEvents.portWanted, (page, { name }) => page.sendPort(name))
follow(pageViewEvents.cookiesDue, (page) => page.storeCookies())
follow(pageViewEvents.pageMessage, (page, { message }) => void page.receiveMessage(message))

answer(pageViewQuestions.pageAsk, (page, message) => page.receiveMessage(message))
answer(pageViewQuestions.shouldOverrideUrlLoading, (page, action) => page.decideNavigation(action))
answer(pageViewQuestions.changesToFirst, (page, request) => page.changesToFirst(request))
answer(pageViewQuestions.onNavigationResponse, (page, response) => page.decideResponse(response))
answer(pageViewQuestions.onJsBeforeUnload, (page, url) => page.decideLeaving(url))
answer(pageViewQuestions.onReceivedServerTrustAuthRequest, (page, challenge) =>
  page.decideServerTrust(challenge),
)
answer(pageViewQuestions.onReceivedHttpAuthRequest, (page, request) => page.signIn(request))
