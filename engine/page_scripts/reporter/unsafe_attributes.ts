/** What runs, sends, loads or takes the keyboard by itself. */
const unsafeAttributes =
  /^(on.*|srcdoc|action|formaction|ping|attributionsrc|background|nonce|autofocus|contenteditable)$/
const unsafeAddress = /^(javascript|data|blob):/i
/** The names can be written with backslashes too. */
const loadingStyle = /url\(|image-set\(|\\/i
/** Some editors trust their copy of a style more than the style itself. */
const copiedStyle = /^data-.*style$/

/** All else may give a text its look, and stays as the page had it. */
export function removeUnsafe(element: Element): void {
  for (const { name, value } of [...element.attributes]) {
    const isUnsafeCopy = copiedStyle.test(name) && (loadingStyle.test(value) || value.includes('fixed'))
    if (isUnsafeCopy || unsafeAttributes.test(name) || unsafeAddress.test(asAddress(value)))
      element.removeAttribute(name)
  }
  cleanStyle(element)
}

/** The engine passes over these characters. */
function asAddress(value: string): string {
  return value.replace(/[\0-\x20]/g, '')
}

function cleanStyle(element: Element): void {
  const { style } = element as Partial<HTMLElement>
  if (!style) return
  for (const name of [...style]) {
    const value = style.getPropertyValue(name)
    // It would stand over the page.
    const isFixed = name === 'position' && value === 'fixed'
    if (isFixed || loadingStyle.test(value)) style.removeProperty(name)
  }
  // Where a variable is in a shorthand, its parts have no value.
  if (loadingStyle.test(style.cssText)) element.removeAttribute('style')
}
