const momentMs = 400
let field: HTMLElement | null = null
let pressedAt = 0
let latestPressMs = -Infinity

/** For a field that takes the keyboard because something else was pressed, such as the bar around it. */
export function expectKeyboardIn(pressed: HTMLElement | null, timeStamp = performance.now()): void {
  field = pressed
  pressedAt = performance.now()
  latestPressMs = performance.timeOrigin + timeStamp
}

/** Of presses in the window and in its pages the latest says who has the keyboard. Times are those of the system. */
export function isLatestPress(atMs: number): boolean {
  return atMs > latestPressMs
}

/** Whether the engine may have taken the keyboard from the field by itself, so that the field will get it back. */
export function isExpectedBack(element: HTMLElement): boolean {
  return element === field && performance.now() - pressedAt < momentMs
}

/** Whether a field has just been pressed that keeps the keyboard, or gets it back. */
export function isFieldPressed(): boolean {
  return field !== null && performance.now() - pressedAt < momentMs
}

/** The press has turned out to be something else, such as a drag. */
export function forgetPressedField(): void {
  field = null
}

/**
 * Pressing a text field of the window takes the keyboard from the page that has it. In that moment the engine may
 * still give it back to the page, and what the person types would be lost.
 */
export function keepKeyboardInPressedFields(): void {
  const notePress = ({ target, timeStamp }: Event) => {
    const pressed = target instanceof Element ? target.closest<HTMLElement>('input, textarea') : null
    expectKeyboardIn(pressed, timeStamp)
  }
  const takeBack = () => {
    if (!field || document.activeElement === field) return
    // To the document the field may never have lost the keyboard, and focusing it again would do nothing.
    field.blur()
    // What somebody looks at stays there: a card that has the keyboard may be far below.
    field.focus({ preventScroll: true })
  }
  const watch = () => {
    if (isFieldPressed()) requestAnimationFrame(takeBack)
  }
  addEventListener('pointerdown', notePress, { capture: true, passive: true })
  const noteKey = ({ key, target }: KeyboardEvent) => {
    // These may rightly hand the keyboard on. A page that only comes while somebody types takes it by itself.
    if (['Enter', 'Tab', 'Escape'].includes(key)) forgetPressedField()
    else if (target === field) pressedAt = performance.now()
    // Its letter still goes where the keyboard is then.
    else if (target === document.body && isFieldPressed()) takeBack()
  }
  addEventListener('keydown', noteKey, { capture: true, passive: true })
  addEventListener('focusout', watch)
  addEventListener('blur', watch)
}
