import type { LearningPassage } from '../../../protocol/learning/materials.ts'
import { goesOn, isCode } from '../judging/sentences.ts'
import { longestPassage } from '../reading/read_material.ts'
import { withoutFormulas } from '../service/blocks_of_markdown.ts'
import { firstWordsOf } from './card_by_rule.ts'
import {
  hasNoFormula,
  isTitle,
  longestTitle,
  placeOf,
  saysSomething,
  sentencesOf,
  wholeSentencesOf,
} from './said_in_passages.ts'
import { topicsOf } from './topics.ts'

/** Where a long section goes on, what it is about tells one level from the next. */
export function newTitle(
  group: readonly LearningPassage[],
  /** How often each was wanted. */
  known: Map<string, number>,
  others: readonly string[],
): string {
  const first =
    group.find((passage) => isTitle(passage) || saysSomething(passage)) ?? (group[0] as LearningPassage)
  const heading = first.headings.at(-1) ?? titleLineOf(group)
  const isNewPart = !known.has(placeOf(first))
  known.set(placeOf(first), 1)
  if (heading !== undefined && !known.has(heading)) {
    known.set(heading, 1)
    return heading
  }
  // Each chapter may have an "Introduction".
  const chapter = first.headings.slice(0, -1).findLast((above) => (known.get(above) ?? 0) < 2)
  if (heading !== undefined && isNewPart) known.set(heading, (known.get(heading) ?? 0) + 1)
  const inChapter = `${chapter} · ${heading}`
  if (isNewPart && chapter !== undefined && !known.has(inChapter)) {
    known.set(inChapter, 1)
    return inChapter
  }
  const opening = isTitle(first) ? first.text : wholeSentencesOf(first).find(hasNoFormula)
  const words = firstWordsOf(opening ?? (withoutFormulas(first.text).trim() || first.text))
  const said = withoutFormulas(
    group
      .flatMap(sentencesOf)
      .filter((sentence) => !isCode.test(sentence))
      .join('\n'),
  )
  // Rather a word that comes up three times than a number.
  const enough = heading === undefined ? [3, 2] : [5, 3]
  const topics =
    enough
      .map((fewest) => topicsOf(said, others, first.headings.join(' '), fewest))
      .find(({ length }) => length > 0) ?? []
  const both = topics.slice(0, 2).join(topics.some((each) => /\p{Script=Han}/u.test(each)) ? '、' : ' & ')
  const isLong = said.length > longestNote
  const isNote = !isLong && opening !== undefined && isNameItself.test(words) && !goesOn.test(words)
  const line = [titleLineOf(group), pointOf(group)].find((each) => each && !isAnswer.test(each))
  const subtitle =
    line === undefined || line.length > longestSubtitle || line.startsWith(heading ?? '') ? [] : [line]
  const names =
    heading !== undefined
      ? [...subtitle, ...topics, '']
      : [
          questionIn(group) ??
            (isNote
              ? words
              : both || (beginsWell.test(words) && !(isLong && goesOn.test(words)) ? words : nameOf(first))),
          ...topics,
        ]
  const titles = names.map((name) =>
    heading === undefined ? capitalised(name) : [heading, name].filter(Boolean).join(' · '),
  )
  const title = titles.find((each) => !known.has(each)) ?? (titles.at(-1) as string)
  let unused = title
  let count = known.get(title) ?? 1
  while (known.has(unused)) unused = `${title} (${++count})`
  known.set(unused, 1).set(title, count)
  return unused
}

/** A short first sentence, whole. */
const isNameItself =
  /^(?!Fig|Tab|Section|图|表|\d{4}[.年])(?:[\p{Lu}“"].*\s.*\s.*\p{L}{3}|.*\p{Script=Han}{4}).*[^…]$/u
const beginsWell = /^[\p{L}\p{N}“"«《]/u
/** Files of captions say their language, too. */
const nameOf = ({ materialName }: LearningPassage) =>
  materialName
    .replace(/\.[a-z]{2,8}$/i, '')
    .replace(/[\s.]+(?:en|zh|zh-\w{2,4})$/i, '')
    .replace(/_+/g, ' ')

/** What is longer says more than its first sentence. */
const longestNote = longestPassage

const capitalised = (text: string) => text.replace(/^\p{Ll}/u, (letter) => letter.toUpperCase())

/** One to choose, or its question, or a line of a listing. */
const isAnswer =
  /\w[([]|^return |^[A-E]{1,5}(?![\p{L}\p{N}-])|^[A-E]\p{Script=Han}|[（(][^）)]*$|[（(]\s*[）)]/u
const longestSubtitle = 36

/** The name of a text that has no headings stands above it as a line of its own. */
function titleLineOf(group: readonly LearningPassage[]): string | undefined {
  const [line = '', ...others] = group.flatMap(({ text }) => text.split(/\n+/))
  // Whoever hands in a text writes the school above it.
  if (others.length > 0 && school.test(line) && group[0]) return nameOf(group[0])
  const isTitleLine =
    others.length > 0 && line.length <= longestTitle && aboveText.test(line) && !isCode.test(line)
  return isTitleLine ? withoutMarks(line).replace(/\s*[:：]$/u, '') : undefined
}

const school = /^.{0,60}\b(?:universit|institut|college)\w*.{0,30}$|^.{2,12}(?:大学|学院)$/i

/** In notes that are one long list, the first of its points says what comes. */
function pointOf(group: readonly LearningPassage[]): string | undefined {
  const [, point] =
    /^\d{1,2}(?:[.、]|(?:\.\d{1,2})+\s)\s*(?!\d)((?=.*\p{L}{2})[\p{L}\p{N}“"《][^。，；：:,;.=|\n]{1,28}(?<!（[A-D\s]{0,3}）))$/mu.exec(
      group.map(({ text }) => text).join('\n'),
    ) ?? []
  return point && withoutMarks(point)
}

/** Who learns for an exam writes questions and their answers. */
function questionIn(group: readonly LearningPassage[]): string | undefined {
  const text = group.map((passage) => passage.text).join('\n')
  return /^(?:[（(][A-E\s]{0,5}[）)]\s*)?\d{1,3}(?:[.．、)]\s*)(?!\d)((?=.*(?:\p{L}{3}|\p{Script=Han}{3}))[^\n?？。]{4,70}[?？])/mu.exec(
    text,
  )?.[1]
}

const withoutMarks = (line: string) =>
  line
    .replace(/<\/?\w+>|[*★`]|(?<!\w)_+|_+(?!\w)/g, '')
    .replace(/\s+/g, ' ')
    .trim()

const aboveText =
  /^(?!\d{4}[.年/-]|[-•]|(?:Hence|For|From|We|Then|Thus|If|Since|Let|So|It|This|These|Here) |.* (?:is|are|have|has|by|that)[:：]?$|[^(（]*[)）]|.*(?: {3}|[，；。,;=|{}<>]|\/\/|\d\.\d\d|[(（] ?[A-D]? ?[)）]))(?:[\p{Lu}“"].*\s.*\p{L}{3}.*|[\p{L}\p{N}“"《（(【].*\p{Script=Han}{3}.*)[\p{L}\p{N})）》”:：]$/u
