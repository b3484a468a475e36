import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import {
  type CurriculumTrack,
  type CurriculumUnit,
  LearningGoal,
  type NotebookDetail,
  type SourceCredit,
} from '../../../protocol/learning/service.ts'
import type { ReadableDb } from '../../runtime/database.ts'
import { placeOf } from '../judging/study_windows.ts'
import { materialRows } from '../store/materials.ts'
import { type NotebookRow, notebookRow } from '../store/notebooks.ts'
import { type ConceptRow, conceptRows, hasUnitsByRule } from '../store/paths.ts'
import { type BookLabel, bookOf } from './book_label.ts'
import { summaryOf } from './shelf.ts'
import {
  contentOfSection,
  isDue,
  isPassed,
  nextDueMs,
  type StudiedUnit,
  studiedUnitsOf,
} from './study_store.ts'
import { wordsOfService } from './words_of_service.ts'

export function notebookDetail(db: ReadableDb, notebookId: string): NotebookDetail {
  const notebook = notebookRow(db, notebookId)
  const book = bookOf(db, notebookId)
  const studied = studiedUnitsOf(db, notebookId)
  const now = Date.now()
  return {
    notebook: summaryOf(db, notebook),
    language: notebook.language,
    learningGoal: goalOf(notebook),
    curriculum: tracksOf(unitsOf(db, notebook, studied), notebook, book),
    isMadeWithoutAi: !book && hasUnitsByRule(db, notebook),
    placement: placementOf(db, notebook, studied, book),
    recommendedStart: startOf(studied, now)?.id,
    reviewCount: studied.filter((unit) => isDue(unit, now)).length,
    nextDueMs: nextDueMs(studied, now),
    sourceCredits: creditsOf(db, notebook),
  }
}

export function goalOf({ goal }: Pick<NotebookRow, 'goal'>): LearningGoal {
  return goal === null ? LearningGoal.of.explore() : (JSON.parse(goal) as LearningGoal)
}

/** The book that a notebook was made from, and what somebody has put in themselves. */
export function creditsOf(
  db: ReadableDb,
  { id, language }: Pick<NotebookRow, 'id' | 'language'>,
): SourceCredit[] {
  const words = wordsOfService(language)
  const book = bookOf(db, id)
  const isBuiltIn = book?.chapterCount !== undefined
  const own = materialRows(db, id)
    .filter(({ is_from_book }) => !isBuiltIn || is_from_book === 0)
    .map(({ name, address }) => ({
      title: name,
      author: (address !== null && URL.parse(address)?.hostname) || words.ownMaterial,
      edition: '',
      licenseNote: words.licenseOfOwn,
    }))
  return isBuiltIn ? [creditOfBook(book, language), ...own] : own
}

export function creditOfBook(
  { title, author, edition }: Pick<BookLabel, 'title' | 'author' | 'edition'>,
  language: LearningLanguage,
): SourceCredit {
  const words = wordsOfService(language)
  return { title, author, edition: words.edition(edition), licenseNote: words.licenseOfBook }
}

export function unitsOf(
  db: ReadableDb,
  { id: notebookId, path_id, language }: NotebookRow,
  studied: readonly StudiedUnit[],
): CurriculumUnit[] {
  const concepts = Map.groupBy(conceptRows(db, notebookId, path_id), ({ unit_id }) => unit_id)
  const { separator } = wordsOfService(language)
  const now = Date.now()
  return studied.map((unit) => ({
    id: unit.id,
    title: unit.title,
    goal: whatIsTaught(unit.title, concepts.get(unit.id) ?? [], separator),
    progress: unit.progress,
    isDue: isDue(unit, now),
  }))
}

/** A level that no model has named is called after its only concept: then the concept says more. */
function whatIsTaught(title: string, concepts: readonly ConceptRow[], separator: string): string | undefined {
  const others = concepts.map((concept) => concept.title).filter((name) => name !== title)
  return others.join(separator) || concepts[0]?.summary || undefined
}

const coreUnits = 3

/** What somebody has added to a book stands behind it. */
function tracksOf(
  units: readonly CurriculumUnit[],
  { language }: Pick<NotebookRow, 'language'>,
  book: BookLabel | undefined,
): readonly CurriculumTrack[] {
  const track = (kind: CurriculumTrack['kind'], from: readonly CurriculumUnit[], title?: string) =>
    from.length === 0 ? [] : [{ kind, title, units: from }]
  if (book?.chapterCount === undefined) return track('core', units)
  const words = wordsOfService(language)
  const chapters = units.slice(0, book.chapterCount)
  return [
    ...track('core', chapters.slice(0, coreUnits)),
    ...track('specialty', chapters.slice(coreUnits), words.specialty(book.subject)),
    ...track('specialty', units.slice(book.chapterCount), words.ownMaterial),
  ]
}

/** The one under way, else the next new one, else what is due first. */
function startOf(studied: readonly StudiedUnit[], now: number): StudiedUnit | undefined {
  const underWay = studied.filter(({ progress }) => progress === 'inProgress' || progress === 'needsReview')
  const [latest] = underWay.toSorted((one, other) => other.studied_at_ms - one.studied_at_ms)
  const next = latest ?? studied.find(({ progress }) => progress === 'unstarted')
  const due = (unit: StudiedUnit) => unit.due_at_ms ?? now
  return next ?? studied.toSorted((one, other) => due(one) - due(other))[0]
}

const bookWithPlacement = 'law'
const diagnosticBlock = 6

function placementOf(
  db: ReadableDb,
  { id }: NotebookRow,
  studied: readonly StudiedUnit[],
  book: BookLabel | undefined,
): NotebookDetail['placement'] {
  if (book?.chapterCount === undefined || book.slug !== bookWithPlacement) return undefined
  const next = studied.slice(0, book.chapterCount).find((unit) => !isPassed(unit))
  // What somebody has begun is no longer skipped, and nobody is asked twice.
  if (next?.progress !== 'unstarted' || next.studied_at_ms > 0) return undefined
  const section = contentOfSection(db, id, next.id)
  return { sectionId: next.id, ...placeOf(section, `${next.id}/${diagnosticBlock}`) }
}
