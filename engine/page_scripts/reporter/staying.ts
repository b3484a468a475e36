import { isPersonActing } from './gesture.ts'

let isHearing = false

/**
 * Tells the page of what is put back. Many pages go elsewhere with each choice: whoever comes back to one would be led
 * away again.
 */
export function tellPage(tell: () => void): void {
  isHearing = true
  tell()
  // A form that a script sends goes only after this.
  void scheduler.postTask(
    () => {
      isHearing = false
    },
    { priority: 'background' },
  )
}

navigation.addEventListener('navigate', (event) => {
  const isWanted = event.destination.sameDocument || event.userInitiated || isPersonActing()
  if (isHearing && event.cancelable && !isWanted) event.preventDefault()
})
