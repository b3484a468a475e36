/** Where a Word document says where its tables are. */
const places = { styles: 0xa2, paragraphs: 0x102 }
const pageBytes = 512
/** Its own styles for headings have the numbers 1 to 9, in every language. */
const deepestHeading = 9
const title = 62
const noStyle = 0xfff
/** One is based on another, and that on a third. */
const deepestBase = 20

export const lettersOf = (line: string) => line.replace(/[^\p{L}\p{N}]/gu, '')

/** By its letters, the level of each paragraph that has the style of a heading. */
export function headingsInDoc(document: Buffer, tables: Buffer): ReadonlyMap<string, number> {
  const tableAt = (place: number) => {
    const from = document.readUInt32LE(place)
    return tables.subarray(from, from + document.readUInt32LE(place + 4))
  }
  const levels = levelsOfStyles(tableAt(places.styles))
  const pages = tableAt(places.paragraphs)
  const pageCount = Math.floor((pages.length - 4) / 8)
  const headings = new Map<string, number>()
  for (let at = 0; at < pageCount; at++) {
    const from = pages.readUInt32LE((pageCount + 1 + at) * 4) * pageBytes
    for (const { start, end, style } of paragraphsOn(document.subarray(from, from + pageBytes))) {
      const level = levels[style]
      if (level === undefined) continue
      const written = document.subarray(start, end)
      // Each piece of the text is in one of these, and in the other it has no sense.
      for (const set of ['utf16le', 'latin1'] as const) headings.set(lettersOf(written.toString(set)), level)
    }
  }
  headings.delete('')
  return headings
}

function* paragraphsOn(page: Buffer) {
  const count = page.readUInt8(pageBytes - 1)
  for (let at = 0; at < count; at++) {
    const properties = page.readUInt8((count + 1) * 4 + at * 13) * 2
    // Without any, it is plain text.
    if (properties === 0) continue
    const head = page.readUInt8(properties) === 0 ? 2 : 1
    const style = page.readUInt16LE(properties + head)
    yield { start: page.readUInt32LE(at * 4), end: page.readUInt32LE(at * 4 + 4), style }
  }
}

function levelsOfStyles(sheet: Buffer): readonly (number | undefined)[] {
  if (sheet.length < 4) return []
  const styles: { readonly kind: number; readonly base: number }[] = []
  for (let at = 2 + sheet.readUInt16LE(0); at + 2 <= sheet.length; ) {
    const length = sheet.readUInt16LE(at)
    styles.push(
      length < 4
        ? { kind: noStyle, base: noStyle }
        : { kind: sheet.readUInt16LE(at + 2) & 0xfff, base: sheet.readUInt16LE(at + 4) >> 4 },
    )
    at += 2 + length + (length % 2)
  }
  return styles.map((first) => {
    let style: (typeof styles)[number] | undefined = first
    for (let depth = 0; style && depth < deepestBase; depth++) {
      if (style.kind === title) return 1
      if (style.kind > 0 && style.kind <= deepestHeading) return style.kind
      style = styles[style.base]
    }
    return undefined
  })
}
