/** The colour scheme for which a link or meta element is meant. */
export function colorSchemeOf(element: Element): 'light' | 'dark' | 'any' {
  const [, scheme] = /prefers-color-scheme:\s*(light|dark)/i.exec(element.getAttribute('media') ?? '') ?? []
  return (scheme?.toLowerCase() as 'light' | 'dark' | undefined) ?? 'any'
}

export function addressOf(reference: string | null | undefined): string | null {
  return (reference && URL.parse(reference, document.baseURI)?.href) || null
}
