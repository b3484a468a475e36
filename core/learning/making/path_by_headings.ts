import type { LearningPassage } from '../../../protocol/learning/materials.ts'
import { isCode, isWholeSentence, sentencesIn } from '../judging/sentences.ts'
import { longestPassage } from '../reading/read_material.ts'
import { withoutFormulas } from '../service/blocks_of_markdown.ts'
import type { NewUnit } from '../store/paths.ts'
import { firstWordsOf } from './card_by_rule.ts'
import { passagesToLearn } from './leads_to_text.ts'
import { topicsOf } from './topics.ts'

/** Looked for once: a book has a thousand passages. */
const sentences = new WeakMap<LearningPassage, readonly string[]>()
const sentencesOf = (passage: LearningPassage) =>
  sentences.getOrInsertComputed(passage, ({ text }) => sentencesIn(text))
const wholeSentencesOf = (passage: LearningPassage) => sentencesOf(passage).filter(isWholeSentence)

/** Without a model each passage is a level, and what stands above it is its title. */
export function pathByHeadings(passages: readonly LearningPassage[], hasLevels = false): NewUnit[] {
  const groups = whatBelongsTogether(passagesToLearn(passages, hasLevels))
  const texts = groups.map((group) => group.map(({ text }) => text).join('\n\n'))
  const titles = new Map<string, number>()
  return groups.map((group, at) => {
    const others = texts.slice(Math.max(0, at - 8), at + 9).filter((other) => other !== texts[at])
    const title = newTitle(group, titles, others)
    const sources = group.map(({ number }) => number)
    const sentences = [...group.flatMap(wholeSentencesOf), ...group.flatMap(sentencesOf)]
    // Below the title it would say nothing new.
    const summary = sentences.find((sentence) => sentence.replace(/[.。:：]$/u, '') !== title) ?? ''
    return { title, revisited: [], concepts: [{ id: crypto.randomUUID(), title, summary, sources }] }
  })
}

const hasNoFormula = (sentence: string) => withoutFormulas(sentence) === sentence

/** Where a long section goes on, what it is about tells one level from the next. */
function newTitle(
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
  const isNote = said.length <= longestNote && opening !== undefined && isNameItself.test(words)
  const line = titleLineOf(group) ?? pointOf(group)
  const subtitle =
    line === undefined || line.length > longestSubtitle || line.startsWith(heading ?? '') ? [] : [line]
  const names =
    heading !== undefined
      ? [...subtitle, ...topics, '']
      : [isNote ? words : both || (beginsWell.test(words) ? words : nameOf(first))]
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

/** A short first sentence, whole, that needs nothing before it. */
const isNameItself =
  /^(?!Fig|Tab|Section|图|表|\d{4}[.年]|[这那它他她但而]|所以|因此|因为|好的|(?:All right|Okay|OK|Yeah|Yes|No|Oh|Sure|Right|Good|Exactly|Thanks?|Let|Is it|What was|Here|So|Well|And|But|Or|Now|Then|Because|This|That|These|Those|There|It|They|He|She|We|I|You)\b)(?:[\p{Lu}“"].*\s.*\s.*\p{L}{3}|.*\p{Script=Han}{4}).*[^…]$/u

const beginsWell = /^[\p{L}\p{N}“"«《]/u
const nameOf = ({ materialName }: LearningPassage) => materialName.replace(/\.[a-z]{2,8}$/i, '')

/** What is longer says more than its first sentence. */
const longestNote = longestPassage

const capitalised = (text: string) => text.replace(/^\p{Ll}/u, (letter) => letter.toUpperCase())

const longestTitle = 80
const longestSubtitle = 36

/** A short line of plain text that no sign ends: it names what follows, and teaches nothing alone. */
function isTitle({ headings, text }: LearningPassage): boolean {
  const line = text.trim()
  return headings.length === 0 && line.length <= longestTitle && /^[^\n]*[\p{L}\p{N}?？][:：]?$/u.test(line)
}

/** The name of a text that has no headings stands above it as a line of its own. */
function titleLineOf(group: readonly LearningPassage[]): string | undefined {
  const [line = '', ...others] = group.flatMap(({ text }) => text.split(/\n+/))
  const isTitleLine =
    others.length > 0 && line.length <= longestTitle && aboveText.test(line) && !isCode.test(line)
  return isTitleLine ? line.replace(/\s*[:：]$/u, '').replace(/\s+/g, ' ') : undefined
}

/** In notes that are one long list, the first of its points says what comes. */
function pointOf(group: readonly LearningPassage[]): string | undefined {
  const [, point] =
    /^\d{1,2}[.、](?!\d)\s*((?=.*\p{L}{2})[\p{L}\p{N}“"《][^。，；：:,;.=|\n]{1,28}(?<!（[A-D\s]{0,3}）))$/mu.exec(
      group.map(({ text }) => text).join('\n'),
    ) ?? []
  return point?.replace(/[*_★`]/g, '').trim()
}

const aboveText =
  /^(?!\d{4}[.年/-]|[^(（]*[)）]|.*(?: {3}|[，；,;=|{}]|\/\/|\d\.\d\d|[(（] ?[A-D]? ?[)）]))(?:[\p{Lu}“"].*\s.*\p{L}{3}.*|.*\p{Script=Han}{4}.*)[\p{L}\p{N})）》”:：]$/u

/** Such as the list, the table or the listing that comes next. */
const announces = ({ text }: LearningPassage) => /[:：]$/u.test(text.trim())

const hasSentences = (passage: LearningPassage) => sentencesOf(passage).length > 0

/**
 * Slides have no signs, but words that are no names. What has no pages has no title page and no words of pictures, but may
 * have a scrap such as "git *" below a heading.
 */
const saysSomething = (passage: LearningPassage) =>
  wholeSentencesOf(passage).length > 0 ||
  (passage.page === undefined ? !isScrap(passage) : wordsIn(passage.text) >= fewWords)

/** Below a heading it takes more: "Red, blue" is no lesson. */
function isScrap({ headings, text }: LearningPassage): boolean {
  const letters = text.match(/[\p{L}\p{N}]/gu)?.length ?? 0
  const signs = text.match(/\p{Script=Han}/gu)?.length ?? 0
  return hasNoFormula(text) && letters + signs * 2 < (headings.length > 0 ? 60 : 8)
}

const wordsIn = (text: string) =>
  (text.match(/(?<=^|\s)\p{Ll}{2,}/gu)?.length ?? 0) + (text.match(/\p{Script=Han}/gu)?.length ?? 0) / 2

const fewWords = 15

/**
 * What stands under one heading is one level, or some of about the same length. A table or a listing alone leaves nothing to
 * ask, so it stays with the text beside it.
 */
function whatBelongsTogether(passages: readonly LearningPassage[]): LearningPassage[][] {
  const sections = sectionsOf(passages)
  const alone = new Set(sections)
  return withTheirNeighbours(
    withSmallOnesTogether(sections).flatMap((section) =>
      alone.has(section) && isPartedByHand(section) ? paragraphsIn(section) : evenPartsOf(section),
    ),
  )
}

type Section = readonly LearningPassage[]

function sectionsOf(passages: readonly LearningPassage[]): Section[] {
  const sections: LearningPassage[][] = []
  for (const passage of passages) {
    const section = sections.at(-1)
    if (section?.[0] && placeOf(section[0]) === placeOf(passage)) section.push(passage)
    else sections.push([passage])
  }
  return sections
}

const placeOf = ({ materialName, headings }: LearningPassage, depth = headings.length) =>
  [materialName, ...headings.slice(0, depth)].join('\n')

/** Parts of a minute are one level, called after the chapter that they make up. */
function withSmallOnesTogether(sections: readonly Section[]): Section[] {
  const deepest = Math.max(0, ...sections.map(([first]) => first?.headings.length ?? 0))
  let joined = [...sections]
  for (let depth = deepest - 1; depth > 0; depth--) {
    const chapters: Section[][] = []
    for (const section of joined) {
      const [first] = section as [LearningPassage]
      const above = chapters.at(-1)?.[0]?.[0]
      const isSame =
        above && first.headings.length >= depth && placeOf(above, depth) === placeOf(first, depth)
      if (isSame && above.headings.length >= depth) chapters.at(-1)?.push(section)
      else chapters.push([section])
    }
    joined = chapters.flatMap((chapter) => {
      const weight = weightOf(chapter.flat())
      const areSmall = weight <= heaviestLevel && weight / chapter.length < lightestLevel
      // A short text has its parts, too.
      if (chapter.length < 2 || chapter.length * 2 > joined.length || !areSmall) return chapter
      return [chapter.flat().map((passage) => ({ ...passage, headings: passage.headings.slice(0, depth) }))]
    })
  }
  return joined
}

/** Else readers put two that are so short into one passage. */
const isPartedByHand = (section: Section) =>
  section.some(({ page, text }, at) => {
    const next = section[at + 1]
    return page === undefined && next !== undefined && text.length + next.text.length + 2 <= longestPassage
  })

function paragraphsIn(section: readonly LearningPassage[]): LearningPassage[][] {
  const groups: LearningPassage[][] = []
  for (const passage of section) {
    const group = groups.at(-1)
    const last = group?.at(-1)
    const goesOn =
      last !== undefined &&
      (isTitle(last) || announces(last) || !hasSentences(passage) || !group?.some(hasSentences))
    if (group && goesOn && weightOf([...group, passage]) <= heaviestLevel) group.push(passage)
    else groups.push([passage])
  }
  return groups
}

function evenPartsOf(section: readonly LearningPassage[]): LearningPassage[][] {
  const weight = weightOf(section)
  const count = Math.ceil(weight / heaviestLevel)
  const parts: LearningPassage[][] = []
  let before = 0
  for (const passage of section) {
    const own = weightOf([passage])
    const part = Math.floor(((before + own / 2) / weight) * count)
    parts[part] = [...(parts[part] ?? []), passage]
    before += own
  }
  return parts.filter(Boolean)
}

/** A title page is no lesson, and a caption or the words in a picture teach nothing alone. */
function withTheirNeighbours(groups: readonly LearningPassage[][]): LearningPassage[][] {
  const joined: LearningPassage[][] = []
  /** Slides with formulas alone, before anything else. */
  let early: Section = []
  for (const [at, group] of groups.entries()) {
    const isOfSameMaterial = (other: readonly LearningPassage[] | undefined) =>
      other?.[0]?.materialName === group[0]?.materialName
    const last = isOfSameMaterial(joined.at(-1)) ? joined.at(-1) : undefined
    const next = isOfSameMaterial(groups[at + 1]) ? groups[at + 1] : undefined
    if (!last && next && group.every((passage) => isTitlePage(passage, next))) {
      if ((group[0]?.page ?? 1) > lastTitlePage) early = [...early, ...group]
      continue
    }
    const isLesson = group.some(saysSomething) && !isGlimpse(group)
    if (last && !isLesson && weightOf([...last, ...group]) <= heaviestLevel + longestPassage)
      last.push(...group)
    else joined.push([...early, ...group])
    early = []
  }
  return joined
}

/** A slide with a line or two. */
function isGlimpse(group: Section): boolean {
  const weight = weightOf(group)
  const isAsked = group.some((each) => wholeSentencesOf(each).length > 0)
  return group[0]?.page !== undefined && weight < (isAsked ? 25 : 160)
}

const namesAuthor =
  /@|universi|institut|submitted|prepared by|semester|copyright|©|大学|学院|作者|姓名|学号|班级|版权|\b(?:19|20)\d\d\b/i
const longestTitlePage = 800
const lastTitlePage = 2

/** Notes may begin on the first page, without a full stop. */
function isTitlePage(passage: LearningPassage, next: readonly LearningPassage[]): boolean {
  if (!saysSomething(passage)) return true
  const { page = 1, headings, text } = passage
  const said = wholeSentencesOf(passage).join(' ')
  const isShort = text.length <= longestTitlePage && said.length < text.length * 0.4
  const standsAboveAll = headings.length === 0 && next[0]?.headings.length !== 0
  return (
    page === 1 &&
    isShort &&
    !/^- |^\|/m.test(text) &&
    (standsAboveAll || namesAuthor.test([...headings, text].join('\n')))
  )
}

/** About five minutes, with the questions. */
const heaviestLevel = 3 * longestPassage
const lightestLevel = longestPassage / 2

/** A Chinese sign says as much as some letters. */
const weightOf = (group: readonly LearningPassage[]) =>
  group.reduce((sum, { text }) => sum + text.length + (text.match(/\p{Script=Han}/gu)?.length ?? 0), 0)
