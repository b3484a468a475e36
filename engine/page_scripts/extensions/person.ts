import { isWorker } from './native.ts'

/** A message may be about a press in the page that has sent it. */
const fromPerson = new Set(['action.onClicked', 'commands.onCommand', 'contextMenus.onClicked', 'message'])
let hasHeard = false
/** As long as a press in a page counts there. */
const actCountsMs = 5000
let latestActMs = Number.NEGATIVE_INFINITY

export function noteEvent(name: string): void {
  hasHeard ||= fromPerson.has(name)
  if (fromPerson.has(name) && name !== 'message') latestActMs = performance.now()
}

/** Whether the person has had to do with the extension here, so that it may ask them something. */
export function hasMetPerson(): boolean {
  return isWorker ? hasHeard : navigator.userActivation.hasBeenActive
}

/** Whether the person has just used the extension, so that it may do in a page what they could. */
export function actsForPerson(): boolean {
  return isWorker ? performance.now() - latestActMs < actCountsMs : navigator.userActivation.isActive
}
