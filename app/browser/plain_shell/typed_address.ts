import type { PageRequest } from '../tabs/tab_navigation.ts'

/** What a person means who types an address without its scheme. None for anything but an address. */
export function typedAddress(text: string): PageRequest | undefined {
  const typed = text.trim()
  if (/^https?:\/\//i.test(typed)) return { url: typed }
  const host = URL.parse(`https://${typed}`)?.hostname
  if (!host || /\s/.test(typed)) return undefined
  const isOnThisMachine = host === 'localhost' || host.endsWith('.localhost') || /^127\.|^\[/.test(host)
  if (isOnThisMachine) return { url: `http://${typed}` }
  return host.includes('.') ? { url: `https://${typed}`, fallbackUrl: `http://${typed}` } : undefined
}
