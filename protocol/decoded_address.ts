/** An address with its letters in place of their codes, but for those that have a meaning there. */
export function decodedAddress(address: string): string {
  return decoded(decodeURI, address)
}

/** A part of an address, such as a name or a value, as it was before it came into it. */
export function decodedPart(part: string): string {
  return decoded(decodeURIComponent, part)
}

/** Anybody can write codes that stand for no letters. */
function decoded(decode: (text: string) => string, text: string): string {
  try {
    return decode(text)
  } catch {
    return text
  }
}
