interface PdfPage {
  /**
   * Each below the other, in a fixed place. What isn't English stands in Chinese letters, or in Hebrew ones as they are
   * printed, from the left, up to the right edge.
   */
  readonly lines: readonly string[]
  /** The same, in a second column. */
  readonly secondColumn?: readonly string[]
  /** After all these, anywhere: how many lines below the first one, and how far from the left edge. */
  readonly placed?: readonly (readonly [words: string, line: number, left: number])[]
  /** Before these lines, counted from zero, stands a bullet as browsers print it: drawn, and no text. */
  readonly points?: readonly number[]
  /** Lies over the first line. */
  readonly link?: string
  /** The same, to a point of another page: which one, from zero, and how high above its lower edge. */
  readonly jump?: readonly [page: number, height: number]
  /** As on a page that was scanned. */
  readonly hasPicture?: boolean
  /** By a quarter, so that it lies across. */
  readonly isTurned?: boolean
  /** Width and height. */
  readonly size?: readonly [number, number]
  /** That show nothing. */
  readonly fillingBytes?: number
  /** Below the first line, each below the other. Their letters are Latin only. */
  readonly fields?: readonly PdfField[]
  /** Beside the first line: who has written what. All others answer the first one. */
  readonly comments?: readonly (readonly [author: string, text: string])[]
}

interface PdfField {
  readonly name: string
  /** One to tick has none, and one to choose from has more. */
  readonly values: readonly string[]
  /** Of one to choose from: other words can be written there, and these have been. */
  readonly ownWords?: string
  /** Of a button: what pressing it does. */
  readonly action?: string
}

interface PdfHeading {
  readonly title: string
  /** From zero. */
  readonly page: number
  readonly children?: readonly PdfHeading[]
}

const branchSize = 25

/** A small document of one's own. Its Chinese letters are in none of its files, as in many that people send. */
export function pdfFile(
  pages: readonly PdfPage[],
  outline: readonly PdfHeading[] = [],
  title?: string,
): Buffer {
  const objects: string[] = []
  const add = (content: string) => `${objects.push(content)} 0 R`
  const put = (reference: string, content: string) => {
    objects[Number.parseInt(reference, 10) - 1] = content
  }
  const [catalog, tree] = [add(''), add('')]
  // As XeTeX writes them, its hyphens are soft ones that are seen.
  const latin = add(
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding << /Differences [45 /softhyphen] >> >>',
  )
  const letters =
    add(`<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /DW 1000 /CIDSystemInfo << /Registry (Adobe)
    /Ordering (GB1) /Supplement 4 >> /FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 4
    /FontBBox [0 -200 1000 900] /ItalicAngle 0 /Ascent 800 /Descent -200 /CapHeight 700 /StemV 90 >> >>`)
  const chinese = add(
    `<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UTF16-H /DescendantFonts [${letters}] >>`,
  )
  const hebrew = add(
    `<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /Identity-H /ToUnicode /Identity-H /DescendantFonts [${letters}] >>`,
  )
  // As programs do that write long documents: to reach a page, nobody has to read all before it.
  const branches = Array.from({ length: Math.ceil(pages.length / branchSize) }, () => add(''))
  const allFields: string[] = []
  const references = pages.map((page, index) => {
    const {
      lines,
      secondColumn = [],
      placed: elsewhere = [],
      points = [],
      link,
      jump,
      hasPicture,
      isTurned,
      size = [612, 792],
      fillingBytes = 0,
      fields = [],
      comments = [],
    } = page
    const [width, height] = size
    const picture = hasPicture ? 'q 612 0 0 792 0 0 cm BI /W 1 /H 1 /CS /G /BPC 8 ID \x7f EI Q' : ''
    const write = (line: string, index: number, left: number) => {
      const isLatin = /^[ -~]*$/.test(line)
      const text = isLatin ? `(${line.replace(/[\\()]/g, '\\$&')})` : `<${utf16(line)}>`
      const isHebrew = /\p{sc=Hebr}/u.test(line)
      const font = isLatin ? 'L' : isHebrew ? 'H' : 'C'
      const start = isHebrew ? width - left - 18 * line.length : left
      return `BT /${font} 18 Tf 1 0 0 1 ${start} ${height - 72 - 24 * index} Tm ${text} Tj ET`
    }
    const drawn = [
      ...lines.map((line, index) => write(line, index, 72)),
      ...secondColumn.map((line, index) => write(line, index, 340)),
      ...elsewhere.map((each) => write(...each)),
    ]
    const bullets = points.map(
      (line) => `q 0.5 0 0 0.5 0 0 cm 108 ${2 * (height - 69 - 24 * line)} 12 12 re f Q`,
    )
    const content = [...bullets, ...drawn, picture, `%${'x'.repeat(fillingBytes)}`].join('\n')
    const contents = add(`<< /Length ${content.length} >>\nstream\n${content}\nendstream`)
    const target = link
      ? `/A << /S /URI /URI (${link}) >>`
      : jump && `/Dest [${jump[0]} /XYZ 0 ${jump[1]} null]`
    const links = target
      ? `<< /Type /Annot /Subtype /Link /Rect [72 ${height - 77} 400 ${height - 52}] /Border [0 0 0] ${target} >>`
      : ''
    const placed = fields.map((field, index) => add(fieldAt(field, height - 110 - 30 * index, add)))
    allFields.push(...placed)
    const notes: string[] = []
    for (const [author, text] of comments) {
      const answered = notes[0] ? `/IRT ${notes[0]}` : ''
      const place = `/Rect [420 ${height - 77} 440 ${height - 57}]`
      notes.push(
        add(`<< /Type /Annot /Subtype /Text /F 4 ${place} /T (${author}) /Contents (${text}) ${answered} >>`),
      )
    }
    return add(`<< /Type /Page /Parent ${branches[Math.floor(index / branchSize)]} /MediaBox [0 0 ${width} ${height}] /Rotate ${isTurned ? 90 : 0} /Contents ${contents} /Annots [${links} ${[...placed, ...notes].join(' ')}]
      /Resources << /Font << /L ${latin} /C ${chinese} /H ${hebrew} >> >> >>`)
  })
  const list = (headings: readonly PdfHeading[], parent: string): string => {
    const items = headings.map(() => add(''))
    for (const [index, { title, page, children = [] }] of headings.entries()) {
      const item = items[index] as string
      const beside = [
        items[index - 1] && `/Prev ${items[index - 1]}`,
        items[index + 1] && `/Next ${items[index + 1]}`,
      ]
      const inside = children.length > 0 ? list(children, item) : ''
      const target = `/Dest [${references[page]} /Fit]`
      put(
        item,
        `<< /Title (${title}) /Parent ${parent} ${beside.filter(Boolean).join(' ')} ${target} ${inside} >>`,
      )
    }
    return `/First ${items[0]} /Last ${items.at(-1)} /Count ${-items.length}`
  }
  const outlines = outline.length > 0 ? add('') : undefined
  if (outlines) put(outlines, `<< /Type /Outlines ${list(outline, outlines)} >>`)
  const form =
    allFields.length > 0 &&
    add(`<< /Fields [${allFields.join(' ')}] /DR << /Font << /L ${latin} >> >> /DA (/L 12 Tf 0 g) >>`)
  const more = `${outlines ? `/Outlines ${outlines}` : ''} ${form ? `/AcroForm ${form}` : ''}`
  put(catalog, `<< /Type /Catalog /Pages ${tree} ${more} >>`)
  const printer = pages.some(({ points }) => points) ? '/Producer (Skia/PDF m156)' : ''
  const name = title === undefined ? '' : `/Title <feff${utf16(title)}>`
  const info = printer || name ? `/Info ${add(`<< ${printer} ${name} >>`)}` : ''
  put(tree, `<< /Type /Pages /Kids [${branches.join(' ')}] /Count ${pages.length} >>`)
  for (const [index, branch] of branches.entries()) {
    const leaves = references.slice(index * branchSize, (index + 1) * branchSize)
    put(branch, `<< /Type /Pages /Parent ${tree} /Kids [${leaves.join(' ')}] /Count ${leaves.length} >>`)
  }

  let file = '%PDF-1.7\n'
  const places = objects.map((content, index) => {
    const place = file.length
    file += `${index + 1} 0 obj\n${content}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const size = objects.length + 1
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`
  return Buffer.from(
    `${file}${table}trailer << /Size ${size} /Root ${catalog} ${info} >>\nstartxref\n${file.length}\n%%EOF`,
  )
}

function fieldAt(field: PdfField, top: number, add: (content: string) => string): string {
  const { name, values, ownWords, action } = field
  const look = add('<< /Type /XObject /Subtype /Form /BBox [0 0 20 20] /Length 0 >>\nstream\n\nendstream')
  const kind = action
    ? `/FT /Btn /Ff 65536 /A << /S ${action} >>`
    : values.length === 0
      ? `/FT /Btn /V /Off /AS /Off /AP << /N << /Yes ${look} /Off ${look} >> >>`
      : values.length === 1
        ? `/FT /Tx /V (${values[0]})`
        : `/FT /Ch /Opt [${values.map((value) => `(${value})`).join(' ')}] ${
            ownWords === undefined ? '/Ff 131072' : `/Ff 393216 /V (${ownWords})`
          }`
  const width = values.length === 0 ? 20 : 300
  return `<< /Type /Annot /Subtype /Widget /F 4 /T (${name}) /Rect [72 ${top - 20} ${72 + width} ${top}] ${kind} >>`
}

function utf16(text: string): string {
  return Buffer.from(text, 'utf16le').swap16().toString('hex')
}
