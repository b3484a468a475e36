import { isPageAddress } from '../../../protocol/page_address.ts'
import type { Destination, LeavingAnswer } from '../../../protocol/page_reports.ts'
import { isScriptless } from '../is_scriptless.ts'
import { report, world } from '../world.ts'
import { isPersonActing } from './gesture.ts'

/** The window knows our dialog by it. Only a page with a service worker has one. */
let leavingQuestion: string | undefined
let isQuestionWanted = false
/** The page is about to go by itself to an address that its service worker may serve. */
let isGoingWithinSite = false

/**
 * The page's own listeners run after this one, and only all of them together tell what it wants. The engine holds the
 * navigation until it is told.
 */
export function reportLeaving(event: BeforeUnloadEvent): void {
  if (isScriptless()) return
  report('leaving', null)
  const question = isGoingWithinSite ? leavingQuestion : undefined
  void scheduler.postTask(
    () => {
      if (!isHeld(event)) report('held', 'free')
      else if (question === undefined) report('held', 'held')
      else askToLeave(question)
    },
    { priority: 'user-blocking' },
  )
}

/**
 * What a service worker answers reaches no server, so the engine can't hold it. But the next page waits for this one
 * as long as the dialog is open, and can still be stopped right after it.
 */
function askToLeave(question: string): void {
  report('held', 'asking')
  const answer = prompt(question) as LeavingAnswer | null
  if (answer === 'stay') stop()
  // A page that may show no dialogs gives no answer.
  report('held', answer === null ? 'held' : answer === 'stay' ? 'refused' : 'free')
}

function isHeld(event: BeforeUnloadEvent): boolean {
  return event.defaultPrevented || event.returnValue !== ''
}

/** Whoever goes to another place in the page doesn't leave it. */
world.answer('isWithinPage', (value) => {
  const { url = '', isStep } = value as Destination
  if (isStep) return navigation.entries().some((entry) => entry.sameDocument && entry.url === url)
  const [address, fragment] = (URL.parse(url)?.href ?? '').split('#')
  return fragment !== undefined && address === location.href.split('#')[0]
})

/** The browser wants to know before it begins a navigation: it can't be stopped from here. */
world.answer('wouldHold', () => {
  const event = document.createEvent('BeforeUnloadEvent') as BeforeUnloadEvent
  event.initEvent('beforeunload', false, true)
  dispatchEvent(event)
  return isHeld(event)
})

/** A service worker may take a page over at any time, so each act of the person is an occasion to look. */
export function lookForServiceWorker(): void {
  // A page without an origin may not even ask for its worker.
  if (isQuestionWanted || window !== top || origin === 'null' || !navigator.serviceWorker?.controller) return
  isQuestionWanted = true
  world.ask('leavingQuestion').then(
    (question) => {
      leavingQuestion = question as string
    },
    () => {},
  )
}

export function noteDestination({ destination, navigationType }: NavigateEvent): void {
  // Steps in the history are the browser's.
  if (leavingQuestion === undefined || destination.sameDocument || navigationType === 'traverse') return
  isGoingWithinSite = URL.parse(destination.url)?.origin === origin
  // The engine asks the page right after this event, unless the page stays after all.
  void scheduler.postTask(
    () => {
      isGoingWithinSite = false
    },
    { priority: 'user-blocking' },
  )
}

export function stopExternalLinks(event: NavigateEvent): void {
  const { url } = event.destination
  if (!event.isTrusted || !event.cancelable || isPageAddress(url)) return
  event.preventDefault()
  // The engine itself counts only clicks on links.
  report('externalLink', { url, userInitiated: event.userInitiated || isPersonActing() })
}
