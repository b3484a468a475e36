/** As far as we use it; the types of the platform don't know it yet. */
interface TrustedTypes {
  createPolicy(
    name: string,
    rules: { createHTML: (html: string) => string },
  ): { createHTML(html: string): string }
}

let policy: ReturnType<TrustedTypes['createPolicy']> | undefined

/**
 * For reading what strangers wrote: the document runs nothing and loads nothing. Show texts and addresses from it,
 * never its elements.
 */
export function parseHtml(html: string): Document {
  const { trustedTypes } = globalThis as unknown as { trustedTypes: TrustedTypes }
  policy ??= trustedTypes.createPolicy('read-only-documents', { createHTML: (text) => text })
  return new DOMParser().parseFromString(policy.createHTML(html), 'text/html')
}
