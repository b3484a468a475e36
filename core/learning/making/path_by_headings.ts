import type { LearningPassage } from '../../../protocol/learning/materials.ts'
import { sentencesIn } from '../judging/sentences.ts'
import { longestPassage } from '../reading/read_material.ts'
import type { NewUnit } from '../store/paths.ts'
import { firstWordsOf } from './card_by_rule.ts'

/** Without a model each passage is a level, and what stands above it is its title. */
export function pathByHeadings(passages: readonly LearningPassage[]): NewUnit[] {
  const titles = new Set<string>()
  return whatBelongsTogether(passages).map((group) => {
    const [first] = group as [LearningPassage]
    const title = newTitle(first, titles)
    titles.add(title)
    const sources = group.map(({ number }) => number)
    const sentences = group.flatMap(({ text }) => sentencesIn(text))
    // Below the title it would say nothing new.
    const summary = sentences.find((sentence) => sentence.replace(/[.。:：]$/u, '') !== title) ?? ''
    return { title, revisited: [], concepts: [{ id: crypto.randomUUID(), title, summary, sources }] }
  })
}

/** Where a long section goes on, its first words tell one level from the next. */
function newTitle({ headings, text }: LearningPassage, known: ReadonlySet<string>): string {
  const words = firstWordsOf(text)
  const heading = headings.at(-1) ?? words
  if (!known.has(heading)) return heading
  const tellsMore = sentencesIn(text).length > 0 && heading.replace(/[.。:：]$/u, '') !== words
  const title = tellsMore ? `${heading} · ${words}` : heading
  let unused = title
  for (let count = 2; known.has(unused); count++) unused = `${title} (${count})`
  return unused
}

const longestTitle = 80

/** A short line of plain text that no sign ends: it names what follows, and teaches nothing alone. */
function isTitle({ headings, text }: LearningPassage): boolean {
  const line = text.trim()
  return headings.length === 0 && line.length <= longestTitle && /^[^\n]*[\p{L}\p{N}?？]$/u.test(line)
}

/** Such as the list, the table or the listing that comes next. */
const announces = ({ text }: LearningPassage) => /[:：]$/u.test(text.trim())

const hasSentences = ({ text }: LearningPassage) => sentencesIn(text).length > 0

/**
 * Text that goes on over a page's end is cut there, however little is left of it. A table or a listing alone leaves nothing
 * to ask, so it stays with the text beside it.
 */
function whatBelongsTogether(passages: readonly LearningPassage[]): LearningPassage[][] {
  const groups: LearningPassage[][] = []
  for (const passage of passages) {
    const group = groups.at(-1)
    const last = group?.at(-1)
    const goesOn =
      last !== undefined &&
      last.materialName === passage.materialName &&
      last.headings.join('\n') === passage.headings.join('\n') &&
      (last.page !== undefined ||
        isTitle(last) ||
        announces(last) ||
        !hasSentences(passage) ||
        !group?.some(hasSentences))
    const length = [...(group ?? []), passage].reduce((sum, { text }) => sum + text.length, 0)
    if (group && goesOn && length <= longestPassage) group.push(passage)
    else groups.push([passage])
  }
  return groups
}
