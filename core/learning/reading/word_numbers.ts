import { lettersOf, romanOf } from '../../../protocol/letters_for_numbers.ts'

/** Of a paragraph that belongs to a list. */
export interface ListPlace {
  readonly list: string
  readonly level: number
}

export interface ListMark {
  /** "-" for any bullet. */
  readonly mark: string
  /** From 0. */
  readonly level: number
}

interface Level {
  readonly start: number
  readonly format: string
  /** Such as "%1.%2" or "第%1题". */
  readonly text: string
  /** All its numbers are digits, as in "1.2" below "第一章". */
  readonly isInDigits: boolean
  readonly style: string | undefined
  /** It begins again below an item of these levels only. */
  readonly restartsBelow: number
}

interface List {
  /** Lists that are made of one draft count on together. */
  readonly draft: string
  readonly levels: ReadonlyMap<number, Level>
  readonly ownStarts: ReadonlyMap<number, number>
}

const deepestBase = 20
const noList = '0'

/** Word counts its lists when it shows them: no number stands in the text. Each paragraph is to be asked for once, in order. */
export class WordNumbers {
  readonly #lists: ReadonlyMap<string, List>
  readonly #styles: ReadonlyMap<string, ListPlace>
  readonly #counts = new Map<string, Map<number, number>>()
  readonly #begun = new Set<string>()

  constructor(numbering: string, styles: string) {
    this.#lists = listsIn(numbering)
    this.#styles = placesOfStyles(styles, this.#lists)
  }

  /** A paragraph says itself where it stands, or its style does. What is in no list has no mark. */
  markOf(own: ListPlace | undefined, style: string | undefined): ListMark | undefined {
    const styled = this.#styles.get(style ?? '')
    // Some only name the level in the list of their style. Level 0 of no list takes the mark away.
    const place =
      styled && own?.list === noList && own.level > 0 ? { ...styled, level: own.level } : (own ?? styled)
    const list = this.#lists.get(place?.list ?? '')
    const level = place && list?.levels.get(place.level)
    if (!level || !list) return undefined
    const counts = this.#count(place, list)
    const mark = level.format === 'bullet' ? '-' : this.#numberOf(level, list, counts)
    return { mark, level: place.level }
  }

  #numberOf({ text, isInDigits }: Level, list: List, counts: ReadonlyMap<number, number>): string {
    return text
      .replace(/%([1-9])/g, (_, digit: string) => {
        const at = Number(digit) - 1
        const { format = 'decimal', start = 1 } = list.levels.get(at) ?? {}
        return written(counts.get(at) ?? start, isInDigits ? 'decimal' : format)
      })
      .trim()
  }

  #count({ list: id, level }: ListPlace, { draft, levels, ownStarts }: List): ReadonlyMap<number, number> {
    const counts = this.#counts.get(draft) ?? new Map<number, number>()
    this.#counts.set(draft, counts)
    if (!this.#begun.has(id)) for (const at of ownStarts.keys()) counts.delete(at)
    this.#begun.add(id)
    const last = counts.get(level)
    counts.set(level, last === undefined ? (ownStarts.get(level) ?? levels.get(level)?.start ?? 1) : last + 1)
    for (const at of [...counts.keys()])
      if (at > level && level < (levels.get(at)?.restartsBelow ?? at)) counts.delete(at)
    return counts
  }
}

const valueIn = (xml: string, name: string) => new RegExp(`<w:${name} w:val="([^"]*)"`).exec(xml)?.[1]

/** With the attribute that names each. */
function elementsIn(
  xml: string,
  name: string,
  id: string,
): readonly (readonly [id: string, content: string])[] {
  const [, ...all] = xml.split(new RegExp(`<w:${name}(?= )`))
  return all.map((each) => [
    new RegExp(`^[^>]*? w:${id}="([^"]*)"`).exec(each)?.[1] ?? '',
    each.split(`</w:${name}>`, 1)[0] as string,
  ])
}

const levelsIn = (xml: string) =>
  new Map(
    elementsIn(xml, 'lvl', 'ilvl').map(([at, level]): [number, Level] => [
      Number(at),
      {
        start: Number(valueIn(level, 'start') ?? 1),
        format: valueIn(level, 'numFmt') ?? 'decimal',
        text: valueIn(level, 'lvlText') ?? '',
        isInDigits: /<w:isLgl(?! w:val="(?:0|false|off)")/.test(level),
        style: valueIn(level, 'pStyle'),
        restartsBelow: Number(valueIn(level, 'lvlRestart') ?? at),
      },
    ]),
  )

function listsIn(numbering: string): ReadonlyMap<string, List> {
  const drafts = elementsIn(numbering, 'abstractNum', 'abstractNumId').map(
    ([id, draft]) =>
      [
        id,
        { levels: levelsIn(draft), name: valueIn(draft, 'styleLink'), link: valueIn(draft, 'numStyleLink') },
      ] as const,
  )
  const byId = new Map(drafts)
  const byName = new Map(drafts.map(([, draft]) => [draft.name, draft]))
  return new Map(
    elementsIn(numbering, 'num', 'numId').map(([id, list]) => {
      const draft = valueIn(list, 'abstractNumId') ?? ''
      const own = byId.get(draft)
      const { levels = [] } = (own?.link === undefined ? own : byName.get(own.link)) ?? {}
      const changes = elementsIn(list, 'lvlOverride', 'ilvl')
      const starts = changes.flatMap(([at, change]) => {
        const start = valueIn(change, 'startOverride')
        return start === undefined ? [] : [[Number(at), Number(start)] as const]
      })
      return [id, { draft, levels: new Map([...levels, ...levelsIn(list)]), ownStarts: new Map(starts) }]
    }),
  )
}

function placesOfStyles(xml: string, lists: ReadonlyMap<string, List>): ReadonlyMap<string, ListPlace> {
  const styles = new Map(elementsIn(xml, 'style', 'styleId'))
  const placeOf = (id: string, depth = 0): ListPlace | undefined => {
    const style = styles.get(id) ?? ''
    const parent = valueIn(style, 'basedOn')
    const inherited = parent !== undefined && depth < deepestBase ? placeOf(parent, depth + 1) : undefined
    const list = valueIn(style, 'numId') ?? inherited?.list
    if (list === undefined) return undefined
    const linked = [...(lists.get(list)?.levels ?? [])].find(([, level]) => level.style === id)?.[0]
    return { list, level: linked ?? Number(valueIn(style, 'ilvl') ?? inherited?.level ?? 0) }
  }
  return new Map(
    [...styles.keys()].flatMap((id) => {
      const place = placeOf(id)
      return place ? [[id, place] as const] : []
    }),
  )
}

const digits = [...'零一二三四五六七八九']
const stems = [...'甲乙丙丁戊己庚辛壬癸']

function written(number: number, format: string): string {
  if (format === 'none') return ''
  if (!(number >= 1 && number <= 3999)) return String(number)
  if (/^(?:upper|lower)(?:Letter|Roman)$/.test(format)) {
    const sign = format.endsWith('Letter') ? lettersOf(number) : romanOf(number)
    return format.startsWith('upper') ? sign.toUpperCase() : sign
  }
  if (format === 'ideographTraditional') return stems[number - 1] ?? String(number)
  if (/^decimalEnclosedCircle/.test(format) && number >= 1 && number <= 20)
    return String.fromCodePoint(0x245f + number)
  if (/^(?:chineseCounting|taiwaneseCounting|japaneseCounting|ideographDigital)/.test(format))
    return chinese(number)
  return format === 'decimalZero' ? String(number).padStart(2, '0') : String(number)
}

function chinese(number: number): string {
  if (number > 99) return String(number)
  const [tens, ones] = [Math.floor(number / 10), number % 10]
  return `${tens > 1 ? digits[tens] : ''}${tens > 0 ? '十' : ''}${ones > 0 ? digits[ones] : ''}`
}
