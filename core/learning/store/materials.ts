import type {
  LearningMaterial,
  LearningMaterialFormat,
  LearningMaterialPreview,
  LearningPassage,
} from '../../../protocol/learning/materials.ts'
import type { ReadableDb, WritableDb } from '../../runtime/database.ts'
import type { ReadMaterial } from '../reading/read_material.ts'
import { missingContent } from './notebooks.ts'
import type { UnitRow } from './paths.ts'

export interface MaterialRow {
  /** Materials stand in this order. */
  readonly rowid: number
  readonly id: string
  readonly notebook_id: string
  readonly name: string
  readonly format: LearningMaterialFormat
  readonly size_bytes: number
  readonly address: string | null
  readonly figures: string
  readonly is_from_book: number
}

interface PassageRow {
  readonly number: number
  readonly material_name: string
  readonly headings: string
  readonly page: number | null
  readonly area: string | null
  readonly text: string
}

export interface NewMaterial {
  readonly id: string
  readonly name: string
  readonly sizeBytes: number
  readonly address?: string | undefined
  readonly content: ReadMaterial
  readonly isFromBook?: boolean
}

/** More of it makes the review slow, and nobody reads that far. */
const longestPreview = 20_000

export function materialRows(db: ReadableDb, notebookId: string): MaterialRow[] {
  return db.all('SELECT rowid, * FROM learning_material WHERE notebook_id = ? ORDER BY rowid', notebookId)
}

export function allMaterialIds(db: ReadableDb): ReadonlySet<string> {
  return new Set(db.all<{ id: string }>('SELECT id FROM learning_material').map(({ id }) => id))
}

/** What the person has put in. */
export function readMaterials(db: ReadableDb, notebookId: string): LearningMaterial[] {
  return materialRows(db, notebookId)
    .filter(({ is_from_book }) => is_from_book === 0)
    .map(({ name, size_bytes, address }) => ({ name, sizeBytes: size_bytes, address: address ?? undefined }))
}

/** Names of those that came with a book. */
export function bookMaterials(db: ReadableDb, notebookId: string): string[] {
  const rows = materialRows(db, notebookId)
  return rows.filter(({ is_from_book }) => is_from_book === 1).map(({ name }) => name)
}

export function materialRow(db: ReadableDb, notebookId: string, name: string): MaterialRow {
  const sql = 'SELECT rowid, * FROM learning_material WHERE notebook_id = ? AND name = ?'
  return db.get<MaterialRow>(sql, notebookId, name) ?? missingContent(name)
}

/** A second file of the same name gets a number, before its ending. */
export function freeName(db: ReadableDb, notebookId: string, wanted: string): string {
  const taken = new Set(materialRows(db, notebookId).map(({ name }) => name))
  const [, stem = wanted, ending = ''] = /^(.+?)(\.[^.]*)?$/s.exec(wanted) ?? []
  let name = wanted
  for (let number = 2; taken.has(name); number++) name = `${stem} (${number})${ending}`
  return name
}

/** Answers the numbers of its passages. */
export function addMaterial(db: WritableDb, notebookId: string, material: NewMaterial): readonly number[] {
  const { id, name, sizeBytes, address, content, isFromBook = false } = material
  const { format, passages, ...figures } = content
  db.run(
    `INSERT INTO learning_material (id, notebook_id, name, format, size_bytes, address, figures, is_from_book)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    notebookId,
    freeName(db, notebookId, name),
    format,
    sizeBytes,
    address ?? null,
    JSON.stringify(figures),
    isFromBook ? 1 : 0,
  )
  return passages.map(({ headings, page, area, text }) => {
    const { lastInsertRowid } = db.run(
      'INSERT INTO learning_passage (material_id, headings, page, area, text) VALUES (?, ?, ?, ?, ?)',
      id,
      JSON.stringify(headings),
      page ?? null,
      area ? JSON.stringify(area) : null,
      text,
    )
    return lastInsertRowid
  })
}

export function previewOf(
  db: ReadableDb,
  { id, name, format, figures }: MaterialRow,
): LearningMaterialPreview {
  const known = JSON.parse(figures) as Omit<ReadMaterial, 'format' | 'passages'>
  let extractedText = ''
  let shownHeadings: readonly string[] = []
  let truncated = false
  for (const { headings, text } of passagesOf(db, [id])) {
    const changed = headings.findIndex((heading, depth) => shownHeadings[depth] !== heading)
    const piece = [...(changed < 0 ? [] : headings.slice(changed)), text].join('\n\n')
    truncated = extractedText.length + piece.length > longestPreview
    extractedText += `${extractedText && '\n\n'}${truncated ? piece.slice(0, longestPreview - extractedText.length) : piece}`
    if (truncated) break
    shownHeadings = headings
  }
  return { ...known, name, format, extractedText, truncated }
}

/** In the order of the materials given, and of the text in each. */
export function passagesOf(db: ReadableDb, materialIds: readonly string[]): LearningPassage[] {
  const sql = `SELECT learning_passage.*, name AS material_name FROM learning_passage
    JOIN learning_material ON id = material_id WHERE material_id = ? ORDER BY number`
  return materialIds.flatMap((id) => db.all<PassageRow>(sql, id).map(passageOf))
}

/** On which no level of the path rests yet. */
export function untaughtPassagesOf(
  db: ReadableDb,
  materialIds: readonly string[],
  pathId: string,
): LearningPassage[] {
  const sql = `SELECT DISTINCT passage_number FROM learning_source JOIN learning_concept ON learning_concept.id = concept_id
    JOIN learning_unit ON learning_unit.id = unit_id WHERE path_id = ?`
  const taught = new Set(db.all<{ passage_number: number }>(sql, pathId).map((row) => row.passage_number))
  return passagesOf(db, materialIds).filter(({ number }) => !taught.has(number))
}

/** What a level rests on. */
export function passagesOfUnit(db: ReadableDb, unitId: string): LearningPassage[] {
  const sql = `SELECT learning_passage.*, learning_material.name AS material_name FROM learning_concept
    JOIN learning_source ON concept_id = learning_concept.id JOIN learning_passage ON number = passage_number
    JOIN learning_material ON learning_material.id = material_id
    WHERE unit_id = ? GROUP BY number ORDER BY number`
  return db.all<PassageRow>(sql, unitId).map(passageOf)
}

const mostNeighbours = 4

export interface Neighbour {
  /** The title of the level that it belongs to. */
  readonly title: string
  readonly text: string
}

/** What the nearest levels of other chapters say. Of each the longest passage: the first may be a mere title. */
export function neighboursOfUnit(
  db: ReadableDb,
  { id, path_id, position }: Pick<UnitRow, 'id' | 'path_id' | 'position'>,
  { number, headings }: LearningPassage,
): Neighbour[] {
  // Everything that is stored below these headings begins so.
  const chapter = JSON.stringify(headings).slice(0, -1)
  const sql = `SELECT learning_unit.title, text, max(length(text)) FROM learning_unit
    JOIN learning_concept ON unit_id = learning_unit.id JOIN learning_source ON concept_id = learning_concept.id
    JOIN learning_passage ON number = passage_number
    WHERE path_id = ? AND learning_unit.id <> ? AND NOT (substr(headings, 1, length(?)) = ?
      AND material_id = (SELECT material_id FROM learning_passage WHERE number = ?))
    GROUP BY learning_unit.id ORDER BY abs(learning_unit.position - ?) LIMIT ?`
  return db
    .all<Neighbour>(sql, path_id, id, chapter, chapter, number, position, mostNeighbours)
    .map(({ title, text }) => ({ title, text }))
}

function passageOf(row: PassageRow): LearningPassage {
  return {
    number: row.number,
    materialName: row.material_name,
    headings: JSON.parse(row.headings) as string[],
    page: row.page ?? undefined,
    area: row.area === null ? undefined : JSON.parse(row.area),
    text: row.text,
  }
}
