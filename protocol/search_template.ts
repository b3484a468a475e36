/** The address that searches for a text: spaces as `+`, everything but letters, digits and `-._~` as its bytes. */
export function fillSearchTemplate(template: string, text: string): string {
  const encoded = encodeURIComponent(text.toWellFormed())
    .replace(/[!'()*]/g, (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`)
    .replaceAll('%20', '+')
  return template.replaceAll('{query}', () => encoded)
}
