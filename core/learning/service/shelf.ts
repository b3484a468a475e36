import type { NotebookProgress, NotebookSummary, SharedBookRef } from '../../../protocol/learning/service.ts'
import { NotebookProgress as Progress } from '../../../protocol/learning/service.ts'
import { isTaskUnderWay } from '../../../protocol/learning/tasks.ts'
import type { ReadableDb } from '../../runtime/database.ts'
import { materialRows } from '../store/materials.ts'
import type { NotebookRow } from '../store/notebooks.ts'
import { hasRead, pathTasks, shownTask } from '../store/tasks.ts'
import { bookOf } from './book_label.ts'

export function summaryOf(db: ReadableDb, notebook: NotebookRow): NotebookSummary {
  const { id, name } = notebook
  const book = bookOf(db, id)
  const sql = 'SELECT count(*) AS count FROM learning_unit WHERE notebook_id = ? AND path_id = ?'
  return {
    id,
    title: name,
    isPublicSubscription: book !== undefined,
    sourceBookLabel: book?.title,
    materialCount: materialRows(db, id).length,
    sectionCount: db.get<{ count: number }>(sql, id, notebook.path_id)?.count ?? 0,
    preparation: preparationOf(db, notebook),
    sharedBook: sharedBookOf(db, id),
  }
}

export function sharedBookOf(db: ReadableDb, notebookId: string): SharedBookRef | undefined {
  const sql = 'SELECT book_id, version FROM learning_share WHERE notebook_id = ? AND book_id IS NOT NULL'
  const row = db.get<{ book_id: string; version: number }>(sql, notebookId)
  return row && { bookId: row.book_id, version: row.version }
}

const readingStages = new Set(['ingestion', 'retrieval', 'map'])

export function preparationOf(db: ReadableDb, { id, path_id }: NotebookRow): NotebookProgress {
  const tasks = pathTasks(db, id)
  const [latest] = tasks
  if (latest && isTaskUnderWay(latest)) {
    const isReading = latest.items.some(
      ({ stage, status }) => readingStages.has(stage) && (status === 'pending' || status === 'running'),
    )
    const { progress } = shownTask(latest)
    return Progress.of.running({ activity: isReading ? 'reading' : 'preparing', percent: progress })
  }
  const materials = materialRows(db, id)
  const taught = new Set(
    tasks
      .filter(({ status, pathId }) => status === 'completed' && pathId === path_id)
      .flatMap((task) => task.materials),
  )
  if (materials.length > 0 && materials.every((material) => taught.has(material.id)))
    return Progress.of.ready()
  // How an earlier one has ended is no news once there is other material.
  if (!latest || !hasRead(latest, materials)) return Progress.of.idle()
  return latest.status === 'cancelled'
    ? Progress.of.paused()
    : Progress.of.failed({ failure: latest.failure })
}
