import * as compoundFile from 'cfb'
import { OfficeConverter } from 'officeparser'

/** The same text in every format, as the programs write it that people use. */

export async function officeFile(markdown: string, format: 'docx' | 'odt' | 'pptx' | 'odp' | 'rtf' | 'epub') {
  const { value } = await OfficeConverter.convert(Buffer.from(markdown), format, {
    parseConfig: { fileType: 'md' },
  })
  return Buffer.from(value as Uint8Array)
}

/** As another program may write it. */
export function rewritten(
  document: Buffer,
  parts: readonly string[],
  change: (xml: string) => string,
): Buffer {
  const file = compoundFile.read(document, { type: 'buffer' })
  for (const name of parts) {
    const part = compoundFile.find(file, name)
    if (part) part.content = Buffer.from(change(String(part.content)))
  }
  return compoundFile.write(file, { type: 'buffer', fileType: 'zip' })
}

/** With `titles`, these paragraphs have the style that Word has for headings, whatever it is called there. */
export function docFile(paragraphs: readonly string[], titles: readonly string[] = []): Buffer {
  const text = Buffer.from(`${paragraphs.join('\r')}\r`, 'utf16le')
  const head = Buffer.alloc(0x600)
  head.writeUInt16LE(0xa5ec, 0)
  head.writeUInt32LE(text.length / 2, 0x4c)
  const pieces = Buffer.alloc(5 + 16)
  pieces.writeUInt8(2, 0)
  pieces.writeUInt32LE(16, 1)
  pieces.writeUInt32LE(text.length / 2, 9)
  pieces.writeUInt32LE(head.length, 15)
  if (titles.length === 0) return compound({ WordDocument: Buffer.concat([head, text]), '0Table': pieces })

  // Plain text, and a style that is based on the first heading.
  const styles = [
    [0, 0xfff],
    [1, 0],
    [0xffe, 1],
  ].map(([kind = 0, base = 0]) => [4, kind, base << 4])
  const sheet = Buffer.from(Uint16Array.from([2, styles.length, ...styles.flat()]).buffer)
  const properties = Buffer.alloc(512)
  const count = paragraphs.length
  let place = head.length
  for (const [at, paragraph] of paragraphs.entries()) {
    properties.writeUInt32LE(place, at * 4)
    place += (paragraph.length + 1) * 2
    properties.writeUInt32LE(place, at * 4 + 4)
    const own = 480 - at * 4
    properties.writeUInt8(own / 2, (count + 1) * 4 + at * 13)
    properties.writeUInt8(2, own)
    properties.writeUInt16LE(titles.includes(paragraph) ? 2 : 0, own + 1)
  }
  properties.writeUInt8(count, 511)
  const fill = Buffer.alloc((512 - (text.length % 512)) % 512)
  const pages = Buffer.from(Uint32Array.from([0, 0, (head.length + text.length + fill.length) / 512]).buffer)
  for (const [at, from, length] of [
    [0xa2, pieces.length, sheet.length],
    [0x102, pieces.length + sheet.length, pages.length],
    [0x1a2, 0, pieces.length],
  ] as const) {
    head.writeUInt32LE(from, at)
    head.writeUInt32LE(length, at + 4)
  }
  return compound({
    WordDocument: Buffer.concat([head, text, fill, properties]),
    '0Table': Buffer.concat([pieces, sheet, pages]),
  })
}

/** Its first line is in the outline, and the others in boxes below each other on the slide itself. */
export function pptFile(slides: readonly (readonly string[])[]): Buffer {
  const record = (kind: number, content: Buffer, head = 0) => {
    const begin = Buffer.alloc(8)
    begin.writeUInt16LE(head, 0)
    begin.writeUInt16LE(kind, 2)
    begin.writeUInt32LE(content.length, 4)
    return Buffer.concat([begin, content])
  }
  const numbers = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer)
  const text = (kind: number, line: string) =>
    Buffer.concat([record(0x0f9f, numbers(kind)), record(0x0fa0, Buffer.from(line, 'utf16le'))])
  const box = (at: number) => record(0xf010, Buffer.from(Int16Array.from([at * 1000, 0, 0, 0]).buffer))
  const outline = slides.flatMap(([title = ''], at) => [
    record(0x03f3, numbers(at + 2, 0, 0, 0, 0)),
    text(0, title),
  ])
  const parts = [
    record(0x03e8, record(0x0ff0, Buffer.concat(outline), 0xf), 0xf),
    ...slides.map(([, ...lines]) =>
      record(
        0x03ee,
        record(0xf00d, Buffer.concat(lines.map((line, at) => Buffer.concat([box(at), text(4, line)]))), 0xf),
        0xf,
      ),
    ),
  ]
  const places = parts.map((_, at) => parts.slice(0, at).reduce((sum, part) => sum + part.length, 0))
  const whole = Buffer.concat(parts)
  const directory = record(0x1772, numbers((parts.length << 20) | 1, ...places))
  const edit = record(0x0ff5, numbers(0, 0, 0, whole.length, 1, 0, 0))
  return compound({
    'PowerPoint Document': Buffer.concat([whole, directory, edit]),
    'Current User': record(0x0ff6, numbers(20, 0xe391c05f, whole.length + directory.length)),
  })
}

function compound(streams: Readonly<Record<string, Buffer>>): Buffer {
  const file = compoundFile.utils.cfb_new()
  for (const [name, content] of Object.entries(streams)) compoundFile.utils.cfb_add(file, name, content)
  return compoundFile.write(file, { type: 'buffer' }) as Buffer
}
