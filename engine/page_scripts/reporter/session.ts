import { longest } from '../../../protocol/page_lengths.ts'
import { digestOf } from '../../../protocol/session_storage.ts'
import { onRootReplaced } from '../listen.ts'
import { report, world } from '../world.ts'

/**
 * The engine forgets with a page view what the page keeps for its tab (`sessionStorage`), and tells nobody when that
 * changes. To look costs next to nothing while the same texts are there.
 */
const waits = { shortest: 1000, longest: 30_000 }
/** Sending five million letters holds a page up for as long as some frames take. */
const lettersPerMs = 1000
/** More than that is sent only if the browser doesn't know it from the page before. */
const shortText = 20_000

let known: readonly string[] | undefined
let waitMs = waits.shortest
/** After much was sent. */
let restMs = 0
let dueAtMs = Number.POSITIVE_INFINITY
let timer: ReturnType<typeof setTimeout> | undefined

/** Frames of the same site have the same, unless one of another site lies between. */
function sharesPageSession(frame: Window): boolean {
  try {
    return frame === top || (frame.parent.origin === origin && sharesPageSession(frame.parent))
  } catch {
    return false
  }
}

/** Names and values in turn. None in a document that may keep nothing. */
function readItems(): readonly string[] | undefined {
  try {
    const items: string[] = []
    for (let index = 0; index < sessionStorage.length; index++) {
      const name = sessionStorage.key(index) ?? ''
      items.push(name, sessionStorage.getItem(name) ?? '')
    }
    return items
  } catch {
    return undefined
  }
}

/** For when the page may go at once. */
export function lookAtSession(): void {
  look(false)
}

function look(hasTime: boolean): void {
  clearTimeout(timer)
  dueAtMs = Number.POSITIVE_INFINITY
  const items = sharesPageSession(window) ? readItems() : undefined
  if (!items) return
  const isSame = known?.length === items.length && items.every((item, index) => item === known?.[index])
  restMs = isSame ? 0 : tell(items, hasTime && known === undefined) / lettersPerMs
  waitMs = isSame ? Math.min(waitMs * 2, waits.longest) : waits.shortest
  known = items
  // A page may renew by itself what it has. One that has nothing gets something when somebody does something.
  if (items.length > 0 || waitMs < waits.longest) lookAfter(waitMs)
}

function lookAfter(wishedMs: number): void {
  const delayMs = Math.max(wishedMs, restMs)
  const atMs = performance.now() + delayMs
  if (atMs >= dueAtMs) return
  clearTimeout(timer)
  dueAtMs = atMs
  timer = setTimeout(look, delayMs, true)
}

function tell(items: readonly string[], mayBeKnown: boolean): number {
  const text = JSON.stringify(items)
  if (items.length === 0 || text.length > longest.session) report('session', {})
  else if (text.length <= shortText) report('session', { items: text })
  else {
    const digest = digestOf(text)
    const send = () => report('session', { items: text, digest })
    if (mayBeKnown) void world.ask('knowsSession', digest).then((isKnown) => isKnown === true || send(), send)
    else send()
  }
  return text.length
}

/** Whatever somebody does, the page may note it. */
export function noteSessionUse(): void {
  waitMs = waits.shortest
  lookAfter(waitMs)
}

/** The page's own listeners come after ours, and what they keep when somebody leaves is wanted too. */
export function lookWhenLeft(): void {
  lookAtSession()
  void scheduler.postTask(lookAtSession, { priority: 'user-blocking' })
}

world.answer('lookAtSession', lookAtSession)

if (window === top) {
  const follow = () => {
    addEventListener('load', noteSessionUse)
    document.addEventListener('visibilitychange', lookWhenLeft)
    document.addEventListener('freeze', lookAtSession)
  }
  follow()
  onRootReplaced(follow)
}
