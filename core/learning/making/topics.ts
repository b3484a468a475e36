import { commonWords, everydayWords, vagueWords } from './common_words.ts'

const longestPhrase = 3
const longestName = 40
const mostTopics = 3
/** How much more often it comes up than in the texts around. */
const rareElsewhere = 2.5

/** A word that a text repeats, and its neighbours don't, says what it is about. Two of them where nothing else names it. */
export function topicsOf(
  text: string,
  others: readonly string[],
  known = '',
  /** How often a single word has to come up. */
  fewest = 5,
): readonly string[] {
  const isKnown = (phrase: string) => known.toLowerCase().includes(singular(phrase.toLowerCase()))
  const elsewhere = others.join('\n').toLowerCase()
  const things = thingsIn([text, ...others])
  const topics = [...phrasesIn(text).entries()]
    .filter(([phrase, { times, words }]) => {
      const enough = words === 1 ? fewest : isEveryday(phrase) ? 4 : 2
      return times >= enough && !isKnown(phrase) && (words > 1 || !isEveryday(phrase))
    })
    .filter(([phrase]) => !vagueWords.has(phrase) && !commonWords.has(phrase))
    .filter(
      ([phrase]) => !things || things.has(phrase) || things.has(phrase.slice(phrase.lastIndexOf(' ') + 1)),
    )
    .map(([phrase, { times, words, written }]) => {
      const foreign = elsewhere.split(phrase).length - 1
      const share = (times / text.length) * ((text.length + elsewhere.length) / (foreign + 0.5))
      return { phrase, written, share, weight: times * Math.log(share) * (words > 1 ? 1.5 : 1) }
    })
    .filter(({ share }) => share > rareElsewhere)
    .toSorted((one, other) => other.weight - one.weight)
    .filter(({ weight }, _, [best]) => weight > (best?.weight ?? 0) / 2)
  const chosen: typeof topics = []
  for (const topic of topics) {
    const isNew = chosen.every(
      ({ phrase }) => !overlap(phrase, topic.phrase) && !overlap(topic.phrase, phrase),
    )
    if (chosen.length < mostTopics && isNew) chosen.push(topic)
  }
  return chosen.map(({ written }) => written)
}

const isEveryday = (phrase: string) => phrase.split(' ').every((word) => everydayWords.has(word))

/** One has the other in it, or begins where it ends: "中国特色" and "特色社会". */
const overlap = (one: string, other: string) =>
  one.includes(other) || (isHan(one) && isHan(other) && other.startsWith(one.slice(-2)))

const thing =
  /(?<=\b(?:the|an?|this|that|these|those|my|your|his|her|its|our|their|some|any|each|every|of|two|three) )[\p{L}\p{N}’'-]+(?: [\p{L}\p{N}’'-]+){0,2}?(?=[^\p{L}\p{N} ]|$| (?:is|are|was|were|has|have|had|can|could|will|would|may|that|which|who|to|of|in|on|at|for|from|with|and|or|but|so|as|by|if|when|where|because|here|there|we|you|i|it|they)\b)/gu
const fewestThings = 5
const mostKept = 32
/** Each text is a neighbour of many others. */
const thingsOfText = new Map<string, ReadonlySet<string>>()

/** English tells them by the words around them. "Ahead" and "becomes" are no topics, however often they are said. */
function thingsIn(texts: readonly string[]): ReadonlySet<string> | undefined {
  const things = new Set<string>()
  for (const text of texts) {
    const own = thingsOfText.get(text) ?? new Set((text.toLowerCase().match(thing) ?? []).map(singular))
    thingsOfText.delete(text)
    thingsOfText.set(text, own)
    for (const each of own) things.add(each)
  }
  for (const text of [...thingsOfText.keys()].slice(0, -mostKept)) thingsOfText.delete(text)
  return things.size < fewestThings ? undefined : things
}

interface Phrase {
  readonly times: number
  readonly words: number
  /** As it stands there first. */
  readonly written: string
}

/** Making one takes longer than most of the core's start. */
let wordsOf: Intl.Segmenter | undefined
const isHan = (word: string) => /^\p{Script=Han}+$/u.test(word)
const singular = (phrase: string) => phrase.replace(/(?<=[a-z]{3}[^s])s$/, '')

/** Not one of those that every text has. */
export function isNaming(word: string): boolean {
  // Answers of an exam.
  if (/^A?B?C?D?E?$/.test(word)) return false
  if (commonWords.has(word.toLowerCase().replaceAll("'", '’'))) return false
  return isHan(word)
    ? word.length > 1 && (!/[的了着]|是$/.test(word) || /^[目标]的$/.test(word))
    : /^\p{L}[\p{L}\p{N}’'-]{2,}$/u.test(word) && !/(?:ly|\p{L}{4}ing|\p{L}{3}ed)$/u.test(word)
}

const particles =
  '的了着在是有和与及或把被将从由向对于为以用到使让给比跟叫说也又都就才再先却而并则不没很更最这那其它他她们个每各上下中里内外时后前条只张件份块'

/** A Chinese word that the segmenter doesn't know falls into pieces, and some of them are single characters. */
export const isPiece = (segment: string | undefined) =>
  segment !== undefined && /^\p{Script=Han}$/u.test(segment) && !particles.includes(segment)

/** With the pieces put together: "定点数" comes as "定" and "点数". */
function* wordsIn(text: string): Generator<Pick<Intl.SegmentData, 'segment' | 'isWordLike'>> {
  let whole = ''
  wordsOf ??= new Intl.Segmenter('zh', { granularity: 'word' })
  for (const { segment, isWordLike } of wordsOf.segment(text)) {
    const goesOn = isPiece(segment)
      ? whole.length > 0 && whole.length < 4
      : isHan(segment) && whole.length === 1
    if (whole && !goesOn) yield { segment: whole, isWordLike: true }
    const isChinese = isHan(segment) && (segment.length > 1 || isPiece(segment))
    whole = goesOn ? whole + segment : isChinese ? segment : ''
    if (!isChinese) yield { segment, isWordLike }
  }
  if (whole) yield { segment: whole, isWordLike: true }
}

function phrasesIn(text: string): ReadonlyMap<string, Phrase> {
  const phrases = new Map<string, Phrase>()
  let run: string[] = []
  const add = () => {
    for (let from = 0; from < run.length; from++)
      for (let to = from + 1; to <= Math.min(run.length, from + longestPhrase); to++) {
        const words = run.slice(from, to)
        const written = words.reduce((whole, word) =>
          isHan(whole.at(-1) ?? '') && isHan(word) ? whole + word : `${whole} ${word}`,
        )
        const key = singular(written.toLowerCase())
        const known = phrases.get(key)
        if (written.length <= longestName)
          phrases.set(key, {
            times: (known?.times ?? 0) + 1,
            words: words.length,
            written: known?.written ?? written,
          })
      }
    run = []
  }
  for (const { segment, isWordLike } of wordsIn(text)) {
    const word = segment.replace(/[’']s$/, '')
    if (isWordLike && isNaming(segment)) run.push(word)
    else if (segment !== ' ') add()
  }
  add()
  return phrases
}
