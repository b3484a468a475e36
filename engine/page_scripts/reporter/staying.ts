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
  const { cancelable, destination, userInitiated } = event
  if (isHearing && cancelable && !destination.sameDocument && !userInitiated) event.preventDefault()
})
