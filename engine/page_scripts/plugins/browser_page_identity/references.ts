import { longest } from '../../../../protocol/page_lengths.ts'

/** The colour scheme for which a link or meta element is meant. */
export function colorSchemeOf(element: Element): 'light' | 'dark' | 'any' {
  const [, scheme] = /prefers-color-scheme:\s*(light|dark)/i.exec(element.getAttribute('media') ?? '') ?? []
  return (scheme?.toLowerCase() as 'light' | 'dark' | undefined) ?? 'any'
}

/** None for one that is too long to be kept. */
export function addressOf(reference: string | null | undefined): string | null {
  const url = reference && reference.length <= longest.iconAddress && URL.parse(reference, document.baseURI)
  return url ? url.href : null
}
