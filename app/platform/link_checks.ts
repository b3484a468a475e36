/** Pages of our own, `vexlan://NAME`. */
export const internalPages = [
  'home',
  'onboarding',
  'pdf-viewer',
  'version',
  'updates',
  'bookmarks',
  'history',
] as const

/** One scheme for each kind of extension engine. */
export const extensionSchemes = [
  'moz-extension',
  'chrome-extension',
  'arkweb-extension',
  'webkit-extension',
  'vexlan-extension',
] as const

export function isSupportedLinkUrl(text: string): boolean {
  const url = URL.parse(text.trim())
  if (!url) return false
  const scheme = url.protocol.slice(0, -1)
  if (isWebScheme(scheme) || (extensionSchemes as readonly string[]).includes(scheme)) return url.host !== ''
  return scheme === 'vexlan' && (internalPages as readonly string[]).includes(url.host)
}

export function isWebScheme(scheme: string): boolean {
  return scheme === 'http' || scheme === 'https'
}
