import type { LearningPassage } from '../../../protocol/learning/materials.ts'
import { longestPassage } from '../reading/read_material.ts'
import type { NewUnit } from '../store/paths.ts'
import { firstSentence, headingFrom } from './card_by_rule.ts'

/** Without a model each passage is a level, and what stands above it is its title. */
export function pathByHeadings(passages: readonly LearningPassage[]): NewUnit[] {
  const counts = new Map<string, number>()
  return acrossPages(passages).map((group) => {
    const [first] = group as [LearningPassage]
    const heading = first.headings.at(-1) ?? headingFrom(first.text)
    const count = (counts.get(heading) ?? 0) + 1
    counts.set(heading, count)
    const title = count === 1 ? heading : `${heading} (${count})`
    const sources = group.map(({ number }) => number)
    const summary = firstSentence(first.text)
    return { title, revisited: [], concepts: [{ id: crypto.randomUUID(), title, summary, sources }] }
  })
}

/** Text that goes on over a page's end is cut there, however little is left of it. */
function acrossPages(passages: readonly LearningPassage[]): LearningPassage[][] {
  const groups: LearningPassage[][] = []
  for (const passage of passages) {
    const group = groups.at(-1)
    const last = group?.at(-1)
    const goesOn =
      last?.page !== undefined &&
      last.materialName === passage.materialName &&
      last.headings.join('\n') === passage.headings.join('\n')
    const length = [...(group ?? []), passage].reduce((sum, { text }) => sum + text.length, 0)
    if (group && goesOn && length <= longestPassage) group.push(passage)
    else groups.push([passage])
  }
  return groups
}
