/** Whether letters in these fonts are names of pictures. Fonts for text are often followed by some for symbols. */
export function isIconFont(fontFamily: string): boolean {
  const [first = ''] = fontFamily.split(',')
  // Newspapers are set in Lexicon.
  return /(?<!lex)icon|icomoon|symbols|awesome|glyph/i.test(first)
}
