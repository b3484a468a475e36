/** An address that goes on from what was typed, in the typed letters: with or without its scheme and its `www.`. */
export function continueAddress(typed: string, address: string): string | undefined {
  if (typed === '' || /\s/.test(typed) || !/^(https?|vexlan):\/\//i.test(address)) return undefined
  // Nobody writes the slash behind a host.
  const plain = typed.endsWith('/') ? address : address.replace(/^([^/]+:\/\/[^/]+)\/$/, '$1')
  const withoutScheme = plain.slice(plain.indexOf('://') + 3)
  // Every address begins with a scheme, so its letters alone mean none.
  const hasScheme = /^[a-z]+:\/\/./i.test(typed)
  const forms = hasScheme ? [plain] : [withoutScheme, withoutScheme.replace(/^www\./, '')]
  const form = forms.find((each) => each.toLowerCase().startsWith(typed.toLowerCase()))
  return form && typed + form.slice(typed.length)
}

/**
 * What a field adds by itself: the rest of a site's name, with what follows it. Behind a whole name any letter may be the
 * last one: who has typed `example.org/article/7` does not mean `/article/76`.
 */
export function completeAddress(typed: string, address: string): string | undefined {
  const text = continueAddress(typed, address)
  const name = typed.replace(/^[a-z]+:\/\//i, '')
  const isWhole = /[:/?#]|^\d+(\.\d+){3}$/.test(name) || /^[:/?#]/.test(text?.slice(typed.length) ?? '')
  return isWhole && text !== typed ? undefined : text
}
