import type { LessonActivity } from '../../../../protocol/learning/activities.ts'
import type { LearningPathUnit } from '../../../../protocol/learning/notebooks.ts'

type Concepts = Pick<LearningPathUnit, 'concepts'>

/** Concept by concept, and at the end what brings them together: first elsewhere, then all of it. */
export function orderedLessonActivities(
  { concepts }: Concepts,
  activities: readonly LessonActivity[],
): readonly LessonActivity[] {
  const kind = ({ content }: LessonActivity) => (content.tag !== 'written' ? 0 : content.transfer ? 1 : 2)
  const concept = ({ conceptIds }: LessonActivity) => {
    const first = concepts.findIndex(({ id }) => conceptIds.includes(id))
    return first === -1 ? concepts.length : first
  }
  return activities.toSorted((one, other) => kind(one) - kind(other) || concept(one) - concept(other))
}
