import type { z } from 'zod'
import { ConceptCard, type UnitContent } from '../../../protocol/learning/concept_card.ts'
import type { LearningPassage } from '../../../protocol/learning/materials.ts'
import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import type { ModelChoice } from '../../ai/providers/providers.ts'
import type { ReadableDb } from '../../runtime/database.ts'
import { neighboursOfUnit, passagesOfUnit } from '../store/materials.ts'
import { conceptsOfUnit, type UnitRow } from '../store/paths.ts'
import type { Question } from './ask_for.ts'
import { conceptCardForSection } from './card_by_rule.ts'
import { isTooLong, piecesOf, roomFor, writtenPassage } from './pieces.ts'
import { withQuestionsOfPassage } from './questions_of_passage.ts'
import type { RunningTask } from './running_task.ts'
import { cardFrom, lessonFor, practiceFor, type TaughtUnit, tasksFor } from './unit_questions.ts'

/** The three questions don't wait for each other: somebody sits there and looks. */
export async function makeUnit(
  db: ReadableDb,
  task: RunningTask,
  row: UnitRow,
  { choice, language }: { readonly choice: ModelChoice; readonly language: LearningLanguage },
): Promise<UnitContent> {
  const asking = { choice, language }
  const passages = passagesOfUnit(db, row.id)
  // What doesn't fit is the rest of a very long one.
  const [read = []] = piecesOf(passages, await roomFor(choice))
  const ask = <T extends z.ZodObject>(questionFor: (unit: TaughtUnit, material: string) => Question<T>) =>
    withLess(read, (part) => task.ask(questionFor(unit, part.map(writtenPassage).join('\n\n')), asking))
  const unit = { title: row.title, concepts: conceptsOfUnit(db, row.id) }
  const stages = {
    lesson: ['guidedReading'],
    practice: ['flashcards', 'discriminationDrills', 'procedureScaffolds'],
    tasks: ['capstone', 'transferProbe'],
  } as const
  for (const stage of Object.values(stages).flat()) task.begin(stage)
  const during = async <T>(part: keyof typeof stages, answer: Promise<T>): Promise<T> => {
    const given = await answer
    for (const stage of stages[part]) task.end(stage)
    return given
  }
  const answers = [
    during('lesson', ask(lessonFor)),
    during('practice', ask(practiceFor)),
    during('tasks', ask(tasksFor)),
  ] as const
  // After a failure too, what is on its way has its price and is kept.
  await Promise.allSettled(answers)
  const [lesson, practice, tasks] = await Promise.all(answers)
  const byRule = sectionCard(passages, row, language)
  const { materialName } = byRule.exhibit
  const card = cardFrom({ unit, materialName, language, lesson, practice, spareDiagram: byRule.diagram })
  return { card: ConceptCard.parse(card), lessonText: lesson.lessonText, ...tasks }
}

/** Half of it, while it is too long for the model. */
async function withLess<T>(
  passages: readonly LearningPassage[],
  ask: (passages: readonly LearningPassage[]) => Promise<T>,
): Promise<T> {
  try {
    return await ask(passages)
  } catch (error) {
    if (!isTooLong(error) || passages.length < 2) throw error
    return withLess(passages.slice(0, Math.ceil(passages.length / 2)), ask)
  }
}

/** The text teaches itself. */
export function makeUnitByRule(db: ReadableDb, row: UnitRow, language: LearningLanguage): UnitContent {
  const all = passagesOfUnit(db, row.id)
  // A line that is the title already would be read out a second time.
  const others = all.filter(({ text }) => text.trim() !== row.title)
  const passages = others.length > 0 ? others : all
  const lessonText = textOf(passages, row)
  const card = withQuestionsOfPassage(sectionCard(passages, row, language), {
    title: row.title,
    text: lessonText,
    neighbours: passages[0] ? neighboursOfUnit(db, row, passages[0]) : [],
    index: row.position - 1,
    language,
  })
  return { card, lessonText }
}

/** With the headings that stand in between. */
function textOf(passages: readonly LearningPassage[], { title }: Pick<UnitRow, 'title'>): string {
  return passages
    .map(({ headings, text }, at) => {
      const heading = headings.at(-1)
      const isKnown = !heading || title.startsWith(heading) || heading === passages[at - 1]?.headings.at(-1)
      return isKnown ? text : `### ${heading}\n\n${text}`
    })
    .join('\n\n')
}

function sectionCard(
  passages: readonly LearningPassage[],
  { title, position }: UnitRow,
  language: LearningLanguage,
): ConceptCard {
  const text = textOf(passages, { title })
  const materialName = passages[0]?.materialName ?? title
  return conceptCardForSection({ materialName, text, heading: title, index: position - 1 }, language)
}
