import { isWorker } from './native.ts'

/** A message may be about a press in the page that has sent it. */
const fromPerson = new Set(['action.onClicked', 'commands.onCommand', 'contextMenus.onClicked', 'message'])
let hasHeard = false

export function noteEvent(name: string): void {
  hasHeard ||= fromPerson.has(name)
}

/** Whether the person has had to do with the extension here, so that it may ask them something. */
export function hasMetPerson(): boolean {
  return isWorker ? hasHeard : navigator.userActivation.hasBeenActive
}
