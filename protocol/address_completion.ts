/** An address that goes on from what was typed, in the typed letters: with or without its scheme and its `www.`. */
export function completeAddress(typed: string, address: string): string | undefined {
  if (typed === '' || /\s/.test(typed) || !/^(https?|vexlan):\/\//i.test(address)) return undefined
  const withoutScheme = address.slice(address.indexOf('://') + 3)
  const forms = [address, withoutScheme, withoutScheme.replace(/^www\./, '')]
  const form = forms.find((each) => each.toLowerCase().startsWith(typed.toLowerCase()))
  return form && typed + form.slice(typed.length)
}
