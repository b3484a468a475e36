import { isScriptless } from '../is_scriptless.ts'

let isActing = false

/** A page may do what a person wants while it handles their event. A timer that it starts then no longer counts. */
export function noteGesture(): void {
  if (isScriptless()) return
  isActing = true
  // Timers run in the order in which they were set, so the page's own come later.
  setTimeout(() => {
    isActing = false
  })
}

export function isPersonActing(): boolean {
  return isActing
}
