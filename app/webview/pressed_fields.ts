const momentMs = 200

/**
 * Pressing a text field of the window takes the keyboard from the page that has it. In that moment the engine may
 * still give it back to the page, and what the person types would be lost.
 */
export function keepKeyboardInPressedFields(): void {
  let field: HTMLElement | null = null
  let pressedAt = 0
  const notePress = ({ target }: Event) => {
    field = target instanceof Element ? target.closest<HTMLElement>('input, textarea') : null
    pressedAt = performance.now()
  }
  addEventListener('pointerdown', notePress, { capture: true, passive: true })
  addEventListener('focusout', ({ target }) => {
    if (target !== field || performance.now() - pressedAt > momentMs) return
    requestAnimationFrame(() => field?.focus())
  })
}
