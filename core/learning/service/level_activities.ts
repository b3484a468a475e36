import type { ReadableDb } from '../../runtime/database.ts'
import { activitiesOfLevel, type SolvedActivity } from '../judging/activities_of_level.ts'
import { activitiesOfPassage } from '../judging/activities_of_passage.ts'
import { asksForSentence } from '../making/questions_of_passage.ts'
import { notebookRow } from '../store/notebooks.ts'
import { conceptsOfUnit, contentOf, isMadeByRule, unitRow } from '../store/paths.ts'

/** None before the level has its content. */
export function solvedActivities(
  db: ReadableDb,
  notebookId: string,
  unitId: string,
): readonly SolvedActivity[] {
  const row = unitRow(db, notebookId, unitId)
  const content = contentOf(row)
  if (!content) return []
  const { language } = notebookRow(db, notebookId)
  const level = { id: unitId, conceptIds: conceptsOfUnit(db, unitId).map(({ id }) => id), language }
  if (!isMadeByRule(row, content)) return activitiesOfLevel({ ...level, content })
  const { card } = content
  const [recall, ...others] = activitiesOfPassage({
    ...level,
    title: row.title,
    text: card.explanation[0] ?? '',
    materialName: card.exhibit.materialName,
  })
  // Its other questions are the same for every passage.
  const choice = asksForSentence(card) ? activitiesOfLevel({ ...level, content }).filter(isChoice) : []
  return [...(recall ? [recall] : []), ...choice, ...others]
}

const isChoice = ({ activity }: SolvedActivity) => activity.content.tag === 'choice'
