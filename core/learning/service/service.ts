import { getSubmissionStatus, submitActivity } from '../../../protocol/learning/notebooks.ts'
import * as calls from '../../../protocol/learning/service.ts'
import type { Core } from '../../runtime/core.ts'
import type { LearningChanges } from '../changes.ts'
import type { LearningEngine } from '../making/engine.ts'
import type { ModelJudge } from '../making/model_judge.ts'
import { addNotebook, missingContent, notebookRow, notebookRows, refuseContent } from '../store/notebooks.ts'
import { latestUnitTask } from '../store/tasks.ts'
import { dailyFlow } from './daily_plan.ts'
import { notebookDetail } from './learning_map.ts'
import {
  isLevelUnderWay,
  lessonPosition,
  levelProgress,
  saveActivityDraft,
  saveLessonPage,
} from './lesson_position.ts'
import { LevelAnswers, submissionState } from './level_answers.ts'
import { documentOf, sourcesOf } from './section_sources.ts'
import * as sections from './sections.ts'
import { preparationOf, summaryOf } from './shelf.ts'
import { share, squareBookDetail, squareBooks, subscribe, withdraw } from './square.ts'
import { ensureStartingShelf } from './starting_shelf.ts'
import { contentOfSection, sectionOf } from './study_store.ts'

interface Surroundings {
  readonly changes: LearningChanges
  readonly engine: LearningEngine
  readonly model: ModelJudge
}

/** The learning home, the square, maps, sections, and the answers to levels. */
export function answerLearningService(core: Core, { changes, engine, model }: Surroundings): LevelAnswers {
  const { answer, db } = core
  const levelAnswers = new LevelAnswers(core, changes, model)
  const startingShelf = async () => {
    for (const notebookId of await ensureStartingShelf(db())) changes.tell(notebookId, 'notebook')
  }

  answer(calls.listShelf, async () => {
    await startingShelf()
    return notebookRows(db()).map((notebook) => summaryOf(db(), notebook))
  })
  answer(calls.getDailyFlow, async ({ duration }) => {
    await startingShelf()
    return dailyFlow(db(), duration)
  })
  answer(calls.getNotebookDetail, ({ notebookId }) => notebookDetail(db(), notebookId))
  answer(calls.getNotebookProgress, ({ notebookId }) => preparationOf(db(), notebookRow(db(), notebookId)))
  answer(calls.setLearningGoal, ({ notebookId, goal }) => {
    notebookRow(db(), notebookId)
    checkGoal(goal)
    const stored = goal.tag === 'explore' ? null : JSON.stringify(goal)
    db().run('UPDATE learning_notebook SET goal = ? WHERE id = ?', stored, notebookId)
    changes.tell(notebookId, 'notebook')
  })
  answer(calls.learnFromText, async ({ notebookId: known, title, markdown, language }) => {
    engine.ensureAiEnabled()
    const { addText } = await import('../add_materials.ts')
    const notebookId = db().transaction(() => {
      const id = known ?? addNotebook(db(), title, language).id
      addText(db(), id, { title, markdown })
      return id
    })
    changes.tell(notebookId, 'notebook')
    changes.tell(notebookId, 'materials')
    // One that is under way would leave the new text out. What it has done so far is kept.
    engine.stopPath(notebookId)
    engine.startPath(notebookId)
    return notebookId
  })

  answer(calls.listSquareBooks, async () => {
    await startingShelf()
    return squareBooks(db())
  })
  answer(calls.getSquareBook, ({ bookId }) => squareBookDetail(db(), bookId))
  answer(calls.subscribeSquareBook, async ({ bookId }) => {
    const notebookId = await subscribe(db(), bookId)
    changes.tell(notebookId, 'notebook')
    return notebookDetail(db(), notebookId)
  })
  answer(calls.shareNotebook, ({ notebookId }) => {
    const shared = share(db(), notebookId)
    changes.tell(notebookId, 'notebook')
    return shared
  })
  answer(calls.unshareNotebook, ({ notebookId }) => {
    withdraw(db(), notebookId)
    changes.tell(notebookId, 'notebook')
  })

  answer(calls.openSection, ({ notebookId, sectionId, windowIndex }) => {
    const { row, content } = sectionOf(db(), notebookId, sectionId)
    // What has failed waits for the person to try again.
    if (!content && !latestUnitTask(db(), sectionId)) engine.startUnit(notebookId, sectionId)
    return {
      title: row.title,
      compilationId: row.path_id,
      window: content && sections.openWindow(db(), content, windowIndex),
      isLevelUnderWay: isLevelUnderWay(db(), notebookId, sectionId),
    }
  })
  const contentOf = ({ notebookId, sectionId }: { notebookId: string; sectionId: string }) =>
    contentOfSection(db(), notebookId, sectionId)
  answer(calls.leaveSection, (section) => {
    sections.leave(db(), contentOf(section))
    // Cards that were begun there move the place to go on, and nobody has heard of them yet.
    changes.tell(section.notebookId, 'study', section.sectionId)
  })
  answer(calls.saveCardSession, ({ card, ...section }) =>
    sections.saveCardSession(db(), contentOf(section), card),
  )
  answer(calls.submitSignal, async ({ blockId, submission, isPlacement, ...section }) => {
    const signal = { blockId, submission, isPlacement }
    const result = await sections.answerCard(db, contentOf(section), { signal, model })
    changes.tell(section.notebookId, 'study', section.sectionId)
    return result
  })
  answer(calls.startFollowup, ({ blockId, submissionId, ...section }) => {
    const followup = sections.startFollowup(db(), contentOf(section), { blockId, submissionId })
    changes.tell(section.notebookId, 'study', section.sectionId)
    return followup
  })
  answer(calls.dismissFollowup, ({ blockId, ...section }) => {
    sections.dismissFollowup(db(), contentOf(section), blockId)
    changes.tell(section.notebookId, 'study', section.sectionId)
  })
  answer(calls.sendQualityFeedback, ({ feedback, ...section }) =>
    sections.rateCard(db(), contentOf(section), feedback),
  )
  answer(calls.getSectionSources, ({ notebookId, sectionId }) => ({
    title: sectionOf(db(), notebookId, sectionId).row.title,
    sources: sourcesOf(db(), notebookId, sectionId),
  }))
  answer(calls.getGroundingDocument, ({ notebookId, ...source }) => documentOf(db(), notebookId, source))

  answer(calls.listLevelProgress, ({ notebookId }) => levelProgress(db(), notebookId))
  answer(calls.getLessonPosition, ({ notebookId, sectionId }) => {
    contentOf({ notebookId, sectionId })
    return lessonPosition(db(), notebookId, sectionId)
  })
  answer(calls.saveLessonPage, ({ page, ...section }) => {
    const isFirst = saveLessonPage(db(), contentOf(section).id, page)
    if (isFirst) changes.tell(section.notebookId, 'study', section.sectionId)
  })
  answer(calls.saveActivityDraft, ({ draft, ...section }) =>
    saveActivityDraft(db(), contentOf(section).id, draft),
  )
  answer(submitActivity, ({ submission }) => levelAnswers.submit(submission))
  answer(
    getSubmissionStatus,
    ({ submissionId }) => submissionState(db(), submissionId) ?? missingContent(submissionId),
  )
  return levelAnswers
}

function checkGoal(goal: calls.LearningGoal): void {
  if (goal.tag === 'explore') return
  const { dailyBudgetMinutes = 1, targetDate } = goal
  if (dailyBudgetMinutes < 1) refuseContent('dailyBudgetMinutes')
  if (targetDate !== undefined && !isDate(targetDate)) refuseContent('targetDate')
}

/** The 30th of February is none, though `Date` takes it. */
function isDate(text: string): boolean {
  const date = new Date(`${text}T00:00:00Z`)
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text) && text.length === 10
}
