/** A script can be had from it: a web address without a name and a password in it. */
export function readScriptLink(text: string): string | undefined {
  const url = URL.parse(text.trim())
  const isUsable =
    (url?.protocol === 'https:' || url?.protocol === 'http:') &&
    url.host !== '' &&
    !url.username &&
    !url.password
  return isUsable ? url?.href : undefined
}

/** By its address, or by the name under which a page wants it saved. */
export function isUserScriptLink(address: string, suggestedName?: string): boolean {
  const url = URL.parse(address)
  const isOfWeb = url?.protocol === 'https:' || url?.protocol === 'http:'
  const isNamed = (name = '') => name.toLowerCase().endsWith('.user.js')
  return isOfWeb && (isNamed(url?.pathname) || isNamed(suggestedName))
}
