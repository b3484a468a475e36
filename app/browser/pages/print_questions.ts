/** The engine asks how to print over the whole window and takes all its keys, whichever tab prints. */
import { pageViewCommands } from '../../../protocol/page_views.ts'
import { callHost } from '../../platform/host_channels.ts'
import { store } from '../../platform/store.ts'
import { logError } from '../../telemetry/app_logger.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { tabIdInFrontProvider } from './window_keys/tab_in_front.ts'

export interface PrintQuestion {
  readonly tabId: string
  /** The signal ends when it is closed unanswered, because somebody has left the tab. It is asked again later. */
  ask(signal: AbortSignal): void
}

const comesWithinMs = 10_000
const lookAgainMs = 50

const waiting = new Set<PrintQuestion>()
/** On its way, or seen by the person. */
let asked: { readonly question: PrintQuestion; readonly closing: AbortController } | undefined
let isFollowing = false

/** As soon as its tab is in front. */
export function askInFront(question: PrintQuestion): void {
  waiting.add(question)
  follow()
}

/** It is answered, or nothing is printed any more. */
export function forgetPrintQuestion(question: PrintQuestion): void {
  waiting.delete(question)
  if (asked?.question === question) asked = undefined
}

function isInFront({ tabId }: PrintQuestion): boolean {
  return store.get(tabIdInFrontProvider) === tabId
}

function follow(): void {
  if (isFollowing) return
  isFollowing = true
  closeHidden()
    .catch((error) => logError('print_question_not_closed', error, 'PrintQuestions'))
    .finally(() => {
      isFollowing = false
      const due = asked ? undefined : [...waiting].find(isInFront)
      if (!due) return
      waiting.delete(due)
      const closing = new AbortController()
      asked = { question: due, closing }
      due.ask(closing.signal)
    })
}

async function closeHidden(): Promise<void> {
  for (const end = Date.now() + comesWithinMs; asked && !isInFront(asked.question); ) {
    const { question, closing } = asked
    if (await callHost(pageViewCommands.closePrintQuestion)) {
      closing.abort()
      waiting.add(question)
      if (asked?.question === question) asked = undefined
    } else if (Date.now() > end) asked = undefined
    else await new Promise((resolve) => setTimeout(resolve, lookAgainMs))
  }
}

store.sub(tabIdInFrontProvider, follow)

addTabPageService((tab) => {
  let question: PrintQuestion | undefined
  const forget = () => question && forgetPrintQuestion(question)
  return {
    onWebViewCreated(view) {
      const own = { tabId: tab.id, ask: () => void view.print().catch(view.ignoreIfClosed) }
      question = own
      view.onPageMessage('printing', (isPrinting) => {
        if (isPrinting && asked?.question !== own) asked = { question: own, closing: new AbortController() }
        // Also when we have closed it, which leaves it waiting.
        if (!isPrinting && asked?.question === own) asked = undefined
        follow()
      })
      tab.pageLifetime.addEventListener('abort', forget)
    },
    onPageCommitVisible: forget,
  }
})
