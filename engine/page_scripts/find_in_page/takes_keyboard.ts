/** Gives it the keyboard, if it can have it. */
export function takesKeyboard(element: Element): boolean {
  if (!(element instanceof HTMLElement || element instanceof SVGElement)) return false
  element.focus({ preventScroll: true })
  const { activeElement } = element.getRootNode() as Document | ShadowRoot
  // It has it whenever nothing else does.
  return activeElement === element && (element !== document.body || element.isContentEditable)
}
