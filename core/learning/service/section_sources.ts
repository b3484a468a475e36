import type { LearningMaterialFormat, LearningPassage } from '../../../protocol/learning/materials.ts'
import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import {
  DocumentBlock,
  type GroundingDocument,
  type SectionSource,
  SourceFigure,
} from '../../../protocol/learning/service.ts'
import type { ReadableDb } from '../../runtime/database.ts'
import { documentOfSource, sourcesOfCard } from '../books/source_pages.ts'
import { type MaterialRow, materialRows, passagesOf, passagesOfUnit } from '../store/materials.ts'
import { missingContent, notebookRow } from '../store/notebooks.ts'
import { bookOf } from './book_label.ts'
import { sectionOf } from './study_store.ts'
import { wordsOfService } from './words_of_service.ts'

const kinds: Partial<Record<LearningMaterialFormat, SectionSource['kind']>> = {
  pdf: 'documentPage',
  ppt: 'slide',
  pptx: 'slide',
  odp: 'slide',
  subRip: 'timelineSegment',
  webVtt: 'timelineSegment',
}

/** The places in the material that a section was made from, or the pages that come with a book. */
export function sourcesOf(db: ReadableDb, notebookId: string, sectionId: string): readonly SectionSource[] {
  const { content } = sectionOf(db, notebookId, sectionId)
  const passages = passagesOfUnit(db, sectionId)
  if (passages.length === 0 && content && bookOf(db, notebookId))
    return sourcesOfCard(content.card, sectionId)
  const { language } = notebookRow(db, notebookId)
  const materials = new Map(materialRows(db, notebookId).map((row) => [row.name, row]))
  return placesIn(passages).map((place) => sourceOf(place, materials.get(place[0].materialName), language))
}

type Place = readonly [LearningPassage, ...LearningPassage[]]

/** What stands on the same page, or below the same headings, is one place. */
function placesIn(passages: readonly LearningPassage[]): readonly Place[] {
  return [...Map.groupBy(passages, placeOf).values()] as unknown as readonly Place[]
}

function placeOf({ materialName, page, headings }: LearningPassage): string {
  return JSON.stringify([materialName, page ?? headings])
}

function sourceOf(
  place: Place,
  material: MaterialRow | undefined,
  language: LearningLanguage,
): SectionSource {
  const [{ number, materialName, headings, page }] = place
  const kind = (material && kinds[material.format]) ?? 'documentSection'
  const words = wordsOfService(language)
  const pageLabel = page === undefined ? [] : [kind === 'slide' ? words.slide(page) : words.page(page)]
  const hasFile = material?.format === 'pdf' && material.is_from_book === 0
  return {
    id: `${number}`,
    materialName,
    kind,
    // A web page often begins with its own title.
    label: [...new Set([...pageLabel, ...headings.toReversed(), materialName])].join(' · '),
    excerpts: place.map(({ text }) => text),
    figure:
      hasFile && page !== undefined
        ? SourceFigure.of.pdfPage({ page, highlights: place.flatMap(({ area }) => area ?? []) })
        : undefined,
  }
}

/** All that stands in the same place, also what the section doesn't quote. */
export async function documentOf(
  db: ReadableDb,
  notebookId: string,
  { sectionId, sourceId }: { readonly sectionId: string; readonly sourceId: string },
): Promise<GroundingDocument> {
  const { content } = sectionOf(db, notebookId, sectionId)
  const book = bookOf(db, notebookId)
  const bookPage =
    content && book ? sourcesOfCard(content.card, sectionId).findIndex(({ id }) => id === sourceId) : -1
  if (content && book && bookPage >= 0) return documentOfSource(content.card, bookPage, book)

  const quoted = passagesOfUnit(db, sectionId).find(({ number }) => `${number}` === sourceId)
  const material = materialRows(db, notebookId).find(({ name }) => name === quoted?.materialName)
  if (!quoted || !material) return missingContent(sourceId)
  const passages = passagesOf(db, [material.id]).filter((each) => placeOf(each) === placeOf(quoted))
  const { blocksOfMarkdown } = await import('./blocks_of_markdown.ts')
  const blocksOf = ({ text }: LearningPassage) =>
    material.format === 'markdown'
      ? blocksOfMarkdown(text)
      : text.split(/\n{2,}/).map((paragraph) => DocumentBlock.of.paragraph({ text: paragraph }))
  return {
    materialName: material.name,
    blocks: [
      ...quoted.headings.map((text, at) => DocumentBlock.of.heading({ level: at + 1, text })),
      ...passages.flatMap(blocksOf),
    ],
  }
}
