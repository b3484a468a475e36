const momentMs = 400
let field: HTMLElement | null = null

/** The press has turned out to be something else, such as a drag. */
export function forgetPressedField(): void {
  field = null
}

/**
 * Pressing a text field of the window takes the keyboard from the page that has it. In that moment the engine may
 * still give it back to the page, and what the person types would be lost.
 */
export function keepKeyboardInPressedFields(): void {
  let pressedAt = 0
  const notePress = ({ target }: Event) => {
    field = target instanceof Element ? target.closest<HTMLElement>('input, textarea') : null
    pressedAt = performance.now()
  }
  const takeBack = () => {
    if (!field || document.activeElement === field) return
    // To the document the field may never have lost the keyboard, and focusing it again would do nothing.
    field.blur()
    field.focus()
  }
  const watch = () => {
    if (field && performance.now() - pressedAt < momentMs) requestAnimationFrame(takeBack)
  }
  addEventListener('pointerdown', notePress, { capture: true, passive: true })
  // Who types has the keyboard, and Enter or Tab may rightly hand it on.
  addEventListener('keydown', () => (field = null), { capture: true, passive: true })
  addEventListener('focusout', watch)
  addEventListener('blur', watch)
}
