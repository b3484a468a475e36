/**
 * The bytes of a page in the letters that it is written in. What they lack stands there by its number, as the engine itself
 * sends it in forms.
 */
export function encodeText(text: string, charset = 'utf-8'): Buffer {
  // Forms of pages in UTF-16 are sent in UTF-8 as well.
  if (/^utf-/i.test(charset) || /^[\0-\x7f]*$/.test(text)) return Buffer.from(text)
  const known = lettersOf(charset)
  return Buffer.concat(
    Array.from(text, (letter) => known.get(letter) ?? Buffer.from(`&#${letter.codePointAt(0)};`)),
  )
}

/** Nothing here writes older letters, but all are read: of one byte, or of two that begin with a high one. */
function lettersOf(charset: string): ReadonlyMap<string, Buffer> {
  const decoder = new TextDecoder(charset)
  const known = new Map<string, Buffer>()
  const note = (...bytes: number[]) => {
    const letter = decoder.decode(Buffer.from(bytes))
    if ([...letter].length === 1 && letter !== '\ufffd') known.getOrInsert(letter, Buffer.from(bytes))
  }
  for (let first = 0; first < 256; first++) note(first)
  for (let first = 128; first < 256; first++)
    for (let second = 48; second < 256; second++) note(first, second)
  return known
}
