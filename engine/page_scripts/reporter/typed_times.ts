const chosenTypes = new Set(['date', 'time', 'datetime-local', 'month', 'week'])

let typedIn: EventTarget | undefined
let isUntold = false

/**
 * On a phone, such a field is chosen from a wheel and changes once. Here it can be typed in and changes with each digit.
 * Pages for phones answer by writing the value into it again, and the field then forgets the digit before: 15:30 became
 * 15:00. So they hear of it when the field is left.
 */
export function delayTypedTime(event: Event): void {
  const [target] = event.composedPath()
  if (target !== typedIn) return
  event.stopImmediatePropagation()
  isUntold = true
}

export function noteTypedTime(event: KeyboardEvent): void {
  const [target] = event.composedPath()
  if (event.key === 'Enter') tellTypedTime()
  else if (isChosenOnPhones(target)) typedIn = target
}

export function noteChosenTime(): void {
  tellTypedTime()
  typedIn = undefined
}

export function tellTypedTime(): void {
  if (!isUntold) return
  isUntold = false
  typedIn?.dispatchEvent(new Event('change', { bubbles: true }))
}

function isChosenOnPhones(target: EventTarget | undefined): boolean {
  const isPhone = /\bMobile\b/.test(navigator.userAgent)
  return isPhone && target instanceof HTMLInputElement && chosenTypes.has(target.type)
}
