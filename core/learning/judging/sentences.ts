import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import { blocksOfMarkdown, withoutFormulas } from '../service/blocks_of_markdown.ts'
import { commonWords } from './common_words.ts'
import { isNaming, isPiece } from './naming_words.ts'

/** Who says it is no part of what is said. */
const speaker = /^\*\*[^*\n]{1,60}[:：]\*\*\s*/gm

/** Chinese has no long words: a short line was meant to end, and so was one above a point. */
const endOfLine =
  /(?<=(?:^|\n)[^\n]{0,25}(?:\p{Script=Han}|[。！？；：）]))\n|\n(?=\s*(?:\d{1,2}[.、)]|[-•]|[（(]\d{1,2}[)）]))/u

/** Chinese text that goes on below, as on slides and scanned pages. A heading has no signs within it. */
const isTornOff = /[，。：；][^，。：；]*\p{Script=Han}$/u
/** Points have no sign there, and each begins anew. */
const isEnd = /[。！？]\s*$/

/** Of what can be read aloud: no tables, no listings, no formulas. */
export function sentencesIn(text: string): readonly string[] {
  return blocksOfMarkdown(text.replace(speaker, ''))
    .flatMap((block) => (block.tag === 'paragraph' ? block.text.replace(/^• /, '').split('\n\n') : []))
    .flatMap((paragraph) => paragraph.split(endOfLine))
    .flatMap((paragraph, at, all) => {
      const sentences = sentencesOfParagraph(paragraph.replace(/\s*\n\s*/g, ' '))
      const isRest = isTornOff.test(all[at - 1] ?? '') && isEnd.test(sentences[0] ?? '')
      return isRest ? sentences.slice(1) : sentences
    })
    .map((sentence) => sentence.replace(/^\s*[-•] /, '').trim())
    .filter((sentence) => sentence !== '')
}

/** Neither a name, nor the end of one that began elsewhere, nor a line without a sign at its end, nor a footnote: "1With slides by". */
export const isWholeSentence = (sentence: string) =>
  /\p{L}{2}.*\s.*\p{L}{2}|\p{Script=Han}{4}/u.test(sentence) &&
  /(?<!\p{L})[\p{Ll}\p{Lo}]{2}/u.test(sentence) &&
  !hasHole.test(sentence) &&
  !isTorn.test(sentence) &&
  !isCode.test(sentence) &&
  /^(?!\d{1,2}["“]?\p{Lu}\p{Ll}|\d+ \p{Lu}|(?:Fig(?:ure)?|Tab(?:le)?|图|表)\.? ?[\d.-]+ ?[—–:：.]|Vol\. ?\d|[(（]\d+\.\d+[)）])[^\p{Ll}\p{Pe},;.:，。；：、[]/u.test(
    sentence,
  ) &&
  /[.!?。！？][”"’』」)）]*(?:(?<!\d\.)\d{1,2})?$/u.test(sentence) &&
  !isLegal.test(sentence)

/** Its beginning was a formula, a footnote's number or within a bracket, a bracket is left open, or it has answers to choose from. */
const isTorn =
  /^(?:[*@&#|\\{]|\d*的(?!确)|为(?![什了何此止人难])|.*[\p{Script=Han}；;，。：]\s*\d{1,2}[.、]$|[A-H]\s*[、.．)）]|(?:参考)?答案?[:：]|Answers?:|.*[（(]\s*[）)]|.*(?:[（(）)]|\p{Script=Han})\s*[A-E]\s*[.．、]?$|所[示述]|[\p{Sm}/]|\d{1,2}(?:\p{Ll}|\s*[+−=×/<>≤≥])|[^(（]{3,}[)）]|[^(（]+[(（][^)）]*$)/u

/** At the foot of a paper's first page. */
const isLegal =
  /^(?:Permission to make digital|To copy otherwise|Authors?[’'] address|作者简介|基金项目|收稿日期)/

/** Of a listing that a PDF or a page shows as text. */
export const isCode =
  /^\d{1,3}: \p{Ll}|[;{}]$|[)\w] ?\{|\};? |\w ?(?:[!=]==?|:=|&&|\|\||->|\+=) ?[\w("']|\+\+[;)]|;\s*(?:\w+\s*[(=]|\/\/)|^(?:var|let|const|int|def|import|#include) .*[=(<]|^.+[(（][^)）]*[!！]$/u

/** A formula that can't be read leaves one: "if denotes the mean of , then". */
const hasHole =
  /\$\$|__|\p{Ll} {2}\p{Ll}|[a-z] {1,2},| {2}[.，]|(?<!\S)(?:\p{Script=Latin} ){3}|https?:|©|[Cc]opyright \d|\u3000{2}|\p{L} [.,](?: |$)|[(（] ?[,，]|[\d.] ?\. ?\.$|\d \.$| !$|[\ufffd︷︸]|\s\|\s|\s{4}|\p{Script=Han} [，。、；]| \p{Script=Han} \p{Script=Han}|[，,] ?=|[)）] \.$|\\[a-z]+\?|\. \([a-z]\) \p{Lu}|, Vol\. ?\d|\[[JMCDR](?:\/OL)?\]|^\S{1,6} = /u

const mostLetters = 2
/** Chinese with many single letters is about a formula, and PDFs lose half of those. */
const isAboutFormula = (sentence: string) =>
  /\p{Script=Han}/u.test(sentence) &&
  (withoutFormulas(sentence).match(/(?<!\p{Script=Latin})\p{Script=Latin}(?!\p{Script=Latin})|[∆∈∞ξε]/gu)
    ?.length ?? 0) > mostLetters

/** It was said in more than one sentence. */
const hasOpenQuote = (sentence: string) =>
  (sentence.match(/"/g)?.length ?? 0) % 2 > 0 || sentence.match(/“/g)?.length !== sentence.match(/”/g)?.length

export const canBeAsked = (sentence: string) => !isAboutFormula(sentence) && !hasOpenQuote(sentence)

export const wholeSentencesIn = (text: string) => sentencesIn(text).filter(isWholeSentence)

/** It needs what was said before. */
export const goesOn =
  /^(?:[这那它他她但而即也就还并又则]|是(?![否非])|或者|包括|所以|因此|因为|好的|在[上这]|我们|接下来|现在|例如|比如|同样|此外|另外|然而|首先|其次|最后|注意|如[上下图]|由此|其中|(?:However|Thus|Therefore|Hence|Moreover|Furthermore|Instead|Finally|For (?:example|instance)|Similarly|Also|In (?:this|these|other|contrast|particular|addition)|As (?:we|discussed|mentioned)|Second|Third|Next|Note|Unfortunately|Indeed|Specifically|Hi|Hello|Welcome|All right|Okay|OK|Yeah|Yes|No|Oh|Sure|Right|Good|Exactly|Thanks?|Let|Is it|What was|Here|So|Well|And|But|Or|Now|Then|Because|This|That|These|Those|There|It|They|He|She|We|I|You)(?!\p{L}))/u

const breaksOff =
  /(?:[,:;–—(（，：；、-]|\s(?:an?|the|of|to|in|on|at|by|for|from|with|and|or|but|that|than|if|because|as|is|are|be|when|where|which|who|we|not)|[的和与或是在为把被将从对])$/iu

const hasWords = /(?:\S+\s+){5}\S|(?:\p{Script=Han}.*){8}/u

const query = /^(?:select|from|where|having|order by|group by) /i
/** A heading within a slide. */
const isInCapitals = /^[^\p{Ll}\p{Lo}]*$/u

/** As a person would write it down. */
const isWholePoint = (line: string) =>
  /^(?!\d{1,2}\s+\p{Script=Han}|[和与或及而则将把]|[(（]\p{L}{2})[^\p{Ll},;.:，。；：、]/u.test(line) &&
  !query.test(line) &&
  !isInCapitals.test(line) &&
  hasWords.test(line) &&
  !breaksOff.test(line) &&
  !isTorn.test(line) &&
  !isCode.test(line) &&
  !isAboutFormula(line) &&
  !hasHole.test(line)

const longestAsked = 300

/** Of notes and slides, which have no signs, the points. What begins or ends somewhere else is no question. */
export function sentencesToAsk(text: string): readonly string[] {
  const whole = wholeSentencesIn(text).filter(canBeAsked)
  // A point that goes on below has a small letter there.
  const points = sentencesIn(text).filter(
    (line, at, all) => isWholePoint(line) && !/^\p{Ll}/u.test(all[at + 1] ?? ''),
  )
  const telling = whole.filter((sentence) => !goesOn.test(sentence))
  const asked = telling.length >= mostGaps ? telling : whole.length > 1 ? whole : points
  return asked.filter(({ length }) => length <= longestAsked)
}

const bySentence = new Intl.Segmenter('en', { granularity: 'sentence' })

/** The segmenter takes the full stop of a title or an initial for the end, where a name follows. */
const endsWithAbbreviation =
  /(?<![\p{L}\p{N}°'’])(?:(?:\p{L}\. ?)*\p{L}|Dr|Mr|Mrs|Ms|Prof|St|vs|cf|al|Figs?|Eq|Vol|approx|ca|pp|eds?|Inc|Ltd|Corp|Bros)\.\s+$/u
/** Names are written so: "达达拜.瑙罗吉". */
const isNameBegun = /(?:^|[\s：:，,、；;.])\p{Script=Han}{1,4}\.$/u
/** The number of a point. */
const isNumber = /^\s*\d{1,3}[.．]\s*$/
/** Elsewhere it is an answer. */
const endsWithNumberSign = /\b(?:No|NO|Nos|p|Sec|Ch)\.\s+$/

/** Of a chapter that only TeX knows: "in \\sec? we show". */
const endsWithLostNumber = /\\[a-z]+\?\s*$/

/** Where no space stands between two sentences, the segmenter takes the mark that opens the next one for the last's end. */
const opensNext = /[\p{Ps}\p{Pi}]+$/u

function sentencesOfParagraph(paragraph: string): readonly string[] {
  const sentences: string[] = []
  for (const { segment } of bySentence.segment(paragraph)) {
    const last = sentences.at(-1) ?? ''
    const [opening = ''] = opensNext.exec(last) ?? []
    const goesOn =
      endsWithLostNumber.test(last) ||
      endsWithAbbreviation.test(last) ||
      isNumber.test(last) ||
      isNameBegun.test(last) ||
      (endsWithNumberSign.test(last) && /^\d/.test(segment))
    if (goesOn) sentences[sentences.length - 1] = last + segment
    else if (opening) sentences.splice(-1, 1, last.slice(0, -opening.length), opening + segment)
    else sentences.push(segment)
  }
  return sentences
}

interface Gap {
  readonly before: string
  readonly word: string
  readonly after: string
}

const mostGaps = 3
/** Of "Be careful!" nobody knows the end. */
const tellsEnough = /[\p{Ll}\p{Lu}]{2}.*\s.*[\p{Ll}\p{Lu}]{2}|(?:\p{Script=Han}.*){4}/u

/** Shorter ones can be guessed, and letters of formulas are no word. Notebooks have texts in other languages than their own. */
const isLongEnough = (word: string) =>
  word.length >= (/\p{Script=Han}/u.test(word) ? 2 : 5) && !/[\u{1d400}-\u{1d7ff}]/u.test(word)

/** The longest word of each sentence that names something, of two the later one, as long as it stands nowhere else. */
export function gapsIn(sentences: readonly string[], language: LearningLanguage): readonly Gap[] {
  const whole = sentences.join('\n')
  const read = withoutFormulas(whole)
  const known = new Set(read.toLowerCase().match(/[a-z]{2,}/g))
  const words = new Intl.Segmenter(language, { granularity: 'word' })
  const gaps = sentences.flatMap((sentence) => {
    const segments = [...words.segment(sentence)].map(({ segment, index, isWordLike }, at, all) => ({
      word: segment,
      index,
      isWordLike,
      isCut: isPiece(all[at - 1]?.segment) || isPiece(all[at + 1]?.segment),
    }))
    const [longest] = segments
      .filter(({ word, isWordLike, isCut }) => isWordLike && !isCut && isLongEnough(word))
      .filter(({ word }) => isNaming(word) && !areTwoWords(word, known))
      .filter(({ word, index }) => sentence[index - 1] !== '\\' && read.includes(word))
      .filter(({ word }) => whole.split(word).length === 2)
      .toSorted((one, other) => other.word.length - one.word.length || other.index - one.index)
    if (!longest) return []
    const { word, index } = longest
    const [before, after] = [sentence.slice(0, index), sentence.slice(index + word.length)]
    return tellsEnough.test(`${before} ${after}`) ? [{ before, word, after }] : []
  })
  return gaps.slice(0, mostGaps)
}

/** Whatever has read a scanned page leaves out the space between some: "schedulerroutine". */
function areTwoWords(word: string, known: ReadonlySet<string>): boolean {
  const letters = word.toLowerCase()
  const isWord = (part: string) => known.has(part) || commonWords.has(part)
  return [...letters].some((_, at) => at > 1 && isWord(letters.slice(0, at)) && isWord(letters.slice(at)))
}

const mostKeyWords = 10

/** The longest ones: they say most about it. */
export function keyWordsIn(text: string, language: LearningLanguage): readonly string[] {
  const segments = new Intl.Segmenter(language, { granularity: 'word' }).segment(withoutFormulas(text))
  const words = [...segments].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment)
  return [...new Set(words)]
    .filter(isLongEnough)
    .toSorted((one, other) => other.length - one.length)
    .slice(0, mostKeyWords)
}
