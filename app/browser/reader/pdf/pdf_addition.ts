/** What is written behind the end of a document, in place of some of what it has before. Its letters are its bytes. */
export class PdfAddition {
  readonly #file: Uint8Array<ArrayBuffer>
  readonly #latest: string
  readonly #trailer: string
  readonly #startOfTable: number
  readonly #objects = new Map<number, string>()
  #size: number

  /** `from`: where its latest addition begins. */
  constructor(file: Uint8Array<ArrayBuffer>, from: number) {
    this.#file = file
    // Each object begins on a line of its own, also the first one.
    this.#latest = `\n${lettersOf(file.subarray(from))}`
    this.#startOfTable = Number(/startxref\s+(\d+)\s+%%EOF\s*$/.exec(this.#latest)?.[1])
    this.#trailer = this.#latest.slice(this.#startOfTable - from + 1)
    this.#size = Number(/\/Size (\d+)/.exec(this.#trailer)?.[1])
  }

  /** Whether anything can be added here: what is locked would have to be encoded. */
  get isOpen(): boolean {
    return this.#size > 0 && /\/Root \d/.test(this.#trailer) && !/\/Encrypt /.test(this.#trailer)
  }

  /** As the latest addition has it. */
  find(number: number): string | undefined {
    const begin = this.#latest.indexOf(`\n${number} 0 obj\n`)
    const end = this.#latest.indexOf('\nendobj', begin)
    return begin < 0 ? undefined : this.#latest.slice(this.#latest.indexOf('obj\n', begin) + 4, end)
  }

  /** The first one that has the words. */
  numberOf(words: string): number | undefined {
    const before = this.#latest.slice(0, Math.max(this.#latest.indexOf(words), 0))
    const found = /.*\n(\d+) 0 obj\n/s.exec(before)
    return found ? Number(found[1]) : undefined
  }

  put(number: number, content: string): void {
    this.#objects.set(number, content)
  }

  /** Answers how others refer to it. */
  add(content: string): string {
    this.put(this.#size, content)
    return `${this.#size++} 0 R`
  }

  async addStream(dictionary: string, content: string): Promise<string> {
    const packed = new Blob([bytesOf(content)]).stream().pipeThrough(new CompressionStream('deflate'))
    const letters = lettersOf(new Uint8Array(await new Response(packed).arrayBuffer()))
    return this.add(
      `<< ${dictionary} /Filter /FlateDecode /Length ${letters.length} >>\nstream\n${letters}\nendstream`,
    )
  }

  finish(): Uint8Array<ArrayBuffer> {
    const isStream = !this.#trailer.startsWith('xref')
    const places: [number: number, place: number][] = []
    let text = ''
    const write = (number: number, content: string) => {
      places.push([number, this.#file.length + text.length])
      text += `${number} 0 obj\n${content}\nendobj\n`
    }
    for (const [number, content] of this.#objects) write(number, content)
    const start = this.#file.length + text.length
    const kept = ['Root \\d+ \\d+ R', 'Info \\d+ \\d+ R', 'ID \\[(?:\\((?:\\\\.|[^\\\\)])*\\) ?){2}\\]']
      .map((pattern) => new RegExp(`/${pattern}`, 's').exec(this.#trailer)?.[0])
      .join(' ')
    if (isStream) {
      places.push([this.#size, start])
      const rows = places.map(([, place]) => `\x01${fourBytes(place)}`).join('')
      const index = places.map(([number]) => `${number} 1`).join(' ')
      text += `${this.#size} 0 obj\n<< /Type /XRef /Size ${this.#size + 1} /Index [${index}] /W [1 4 0] /Prev ${this.#startOfTable} ${kept} /Length ${rows.length} >>\nstream\n${rows}\nendstream\nendobj\n`
    } else {
      const rows = places.map(([number, place]) => `${number} 1\n${`${place}`.padStart(10, '0')} 00000 n \n`)
      text += `xref\n${rows.join('')}trailer\n<< /Size ${this.#size} /Prev ${this.#startOfTable} ${kept} >>\n`
    }
    return joined(this.#file, bytesOf(`${text}startxref\n${start}\n%%EOF\n`))
  }
}

function fourBytes(value: number): string {
  return String.fromCharCode(...[24, 16, 8, 0].map((bits) => (value >>> bits) & 0xff))
}

function bytesOf(letters: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(letters, (letter) => letter.charCodeAt(0))
}

function lettersOf(bytes: Uint8Array): string {
  let letters = ''
  for (let from = 0; from < bytes.length; from += 0x8000)
    letters += String.fromCharCode(...bytes.subarray(from, from + 0x8000))
  return letters
}

function joined(one: Uint8Array, other: Uint8Array): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(one.length + other.length)
  all.set(one)
  all.set(other, one.length)
  return all
}
