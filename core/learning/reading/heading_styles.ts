/** One is based on another, and that on a third. */
const deepestBase = 20

/**
 * The level that each style of a Word document gives its paragraphs, by the style's id. Only an English Word calls it
 * "Heading1": in a Chinese one it is "1" or "2", in a German one "berschrift1".
 */
export function headingStyles(sheet: string): ReadonlyMap<string, number> {
  const [, ...all] = sheet.split('<w:style ')
  const styles = new Map(all.map((each) => [/^[^>]*?\bw:styleId="([^"]*)"/.exec(each)?.[1] ?? '', each]))
  const levelOf = (id: string, depth = 0): number | undefined => {
    const all = styles.get(id) ?? ''
    const [, name = ''] = /<w:name w:val="([^"]*)"/.exec(all) ?? []
    const [, number] = /^heading (\d)$/i.exec(name) ?? []
    const [, outline] = /<w:outlineLvl w:val="(\d)"/.exec(all) ?? []
    const [, parent] = /<w:basedOn w:val="([^"]*)"/.exec(all) ?? []
    if (/^title$/i.test(name)) return 1
    if (number !== undefined) return Number(number)
    // 9 is for body text.
    if (outline !== undefined) return outline === '9' ? undefined : Number(outline) + 1
    return parent !== undefined && depth < deepestBase ? levelOf(parent, depth + 1) : undefined
  }
  return new Map(
    styles.keys().flatMap((id) => {
      const level = levelOf(id)
      return level === undefined ? [] : [[id, level] as const]
    }),
  )
}
