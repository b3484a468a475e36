import { report } from '../world.ts'

let isActing = false
let isTold = false

/** A page may do what a person wants while it handles their event. A timer that it starts then no longer counts. */
export function noteGesture(): void {
  isActing = true
  if (!isTold) report('touched', null)
  isTold = true
  // Timers run in the order in which they were set, so the page's own come later.
  setTimeout(() => {
    isActing = false
  })
}

export function isPersonActing(): boolean {
  return isActing
}
