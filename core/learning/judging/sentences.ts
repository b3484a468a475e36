import { blocksOfMarkdown, withoutMark } from '../service/blocks_of_markdown.ts'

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
    .flatMap((block) =>
      block.tag === 'paragraph' ? withoutMark(block.text).replaceAll('  \n', '\n').split('\n\n') : [],
    )
    .flatMap((paragraph) => paragraph.split(endOfLine))
    .reduce<readonly string[]>(joinedAtComma, [])
    .map((text) => ({ text, sentences: sentencesOfParagraph(text.replace(/\s*\n\s*/g, ' ')) }))
    .flatMap(({ sentences }, at, all) => {
      const goesOnBelow = (index: number) =>
        isTornOff.test(all[index]?.text ?? '') && isEnd.test(all[index + 1]?.sentences[0] ?? '')
      return sentences.slice(goesOnBelow(at - 1) ? 1 : 0, goesOnBelow(at) ? -1 : undefined)
    })
    .map((sentence) => sentence.replace(/^\s*[-•] /, '').trim())
    .filter((sentence) => sentence !== '')
}

/** Whoever begins a new line there has not ended the sentence, unless a list goes on. */
function joinedAtComma(texts: readonly string[], text: string): readonly string[] {
  const last = texts.at(-1)
  return last !== undefined && /，\s*$/.test(last) && /^\s*\p{Script=Han}/u.test(text)
    ? [...texts.slice(0, -1), last.trimEnd() + text.trimStart()]
    : [...texts, text]
}

/**
 * The segmenter takes the full stop of a title or an initial for the end, where a name follows. A single small letter is a
 * variable, and ends its sentence.
 */
const endsWithAbbreviation =
  /(?<![\p{L}\p{N}°'’]|\p{L}-)(?:(?:\p{L}\. ?)+\p{L}|\p{Lu}|v|Dr|Mr|Mrs|Ms|Prof|St|vs|cf|al|Figs?|Eq|Vol|approx|ca|pp|eds?|Inc|Ltd|Corp|Bros)\.["”]?\s+$/u
/** So may a variable in capitals, and what bears a letter. No name begins like this. */
const endsWithLetter = /(?<!\.[ -]?)(?<!\p{L})\p{L}\.\s+$/u
const beginsSentence =
  /^(?:The|An?|This|That|These|Those|Its?|If|In|We|You|They|He|She|But|And|So|For|As|When|While|To|Then|Thus|Here|There|Now|Since|Because|What|How|Why|Let|Suppose|Note)\s/
/** Names are written so: "达达拜.瑙罗吉". */
const isNameBegun = /(?:^|[\s：:，,、；;.])\p{Script=Han}{1,4}\.$/u
/** A title may end in a sign: "Absalom!里的一句话". */
const leansOnName = /^(?:里的|的(?!确))/
/** The number of a point, which may stand within a sentence: "It has two parts: 1. …" */
const isNumber = /(?:^|[:：])\s*\d{1,3}[.．]\s*$/
/** Elsewhere it is an answer. */
const endsWithNumberSign =
  /\b(?:No|NO|Nos|Nr|p|Sec|Sect|Ch|Specs?|Alg|Def|Thm|Prop|Tab|Refs?|Ex|Art|App)\.\s+$/

/** Of a chapter that only TeX knows: "in \\sec? we show". */
const endsWithLostNumber = /\\[a-z]+\?\s*$/

/**
 * Where no space stands between two sentences, the segmenter takes the mark that opens the next one for the last's end, and
 * so it does with the number of the next point.
 */
const opensNext = /[\p{Ps}\p{Pi}]+$/u
const opensChinesePoint = /(?<=\s)\d{1,2}[.．]\s*$/

function sentencesOfParagraph(paragraph: string): readonly string[] {
  const bySentence = new Intl.Segmenter('en', { granularity: 'sentence' })
  const sentences: string[] = []
  for (const { segment } of bySentence.segment(paragraph)) {
    const last = sentences.at(-1) ?? ''
    const opens =
      /^\p{Script=Han}/u.test(segment) && opensChinesePoint.test(last) ? opensChinesePoint : opensNext
    const [opening = ''] = opens.exec(last) ?? []
    const goesOn =
      endsWithLostNumber.test(last) ||
      (endsWithAbbreviation.test(last) && !(endsWithLetter.test(last) && beginsSentence.test(segment))) ||
      isNumber.test(last) ||
      isNameBegun.test(last) ||
      (last !== '' && leansOnName.test(segment)) ||
      (endsWithNumberSign.test(last) && /^\d/.test(segment))
    if (goesOn) sentences[sentences.length - 1] = last + segment
    else if (opening) sentences.splice(-1, 1, last.slice(0, -opening.length), opening + segment)
    else sentences.push(segment)
  }
  return sentences
}
