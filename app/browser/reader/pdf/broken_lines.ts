/** After blanks, and between the signs of languages that have none. */
const unbroken = /[^\s\p{sc=Han}\p{sc=Hira}\p{sc=Kana}]+\s*|\S|\s+/gu

/** A text of many lines as a field of this width breaks it. */
export function brokenLines(
  text: string,
  width: number,
  widthOf: (line: string) => number,
): readonly string[] {
  return text.split(/\r\n?|\n/).flatMap((paragraph) => {
    const lines = ['']
    for (const [piece] of paragraph.matchAll(unbroken)) {
      const line = `${lines.at(-1)}${piece}`
      if (widthOf(line.trimEnd()) <= width) lines[lines.length - 1] = line
      else lines.push(piece)
    }
    return lines
  })
}
