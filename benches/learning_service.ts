import { readBuiltInBooks } from '../core/learning/books/read_books.ts'
import { addBuiltInBook } from '../core/learning/service/notebook_from_book.ts'
import { studiedUnitsOf } from '../core/learning/service/study_store.ts'
import { testCore } from '../core/runtime/test_core.ts'
import { BlockAnswer } from '../protocol/learning/blocks.ts'
import * as calls from '../protocol/learning/service.ts'
import { Handle } from '../protocol/wire/wire.ts'
import { type Bench, removeFolder, repeat } from './bench.ts'

const session = Handle.standing('LearningSession')

export const learningServiceBenches: Bench[] = [
  {
    name: 'the plan of the day for 50 notebooks',
    unit: 'ms',
    aim: 'under 100',
    run: () => inLibrary(50, ({ call }) => call(calls.getDailyFlow, { session, duration: 'extended' })),
  },
  {
    name: 'all that the shelf shows of 200 notebooks',
    unit: 'ms',
    aim: 'under 50',
    run: () => inLibrary(200, ({ call }) => call(calls.listShelf, { session })),
  },
  {
    name: 'the next window of a section with a long past',
    unit: 'ms',
    aim: 'under 20',
    run: () => inLibrary(1, ({ call }, section) => call(calls.openSection, { ...section, windowIndex: 1 })),
  },
]

type Library = ReturnType<typeof testCore>

interface SectionOfLibrary {
  readonly session: typeof session
  readonly notebookId: string
  readonly sectionId: string
}

/** Somebody has answered a card in each chapter of each book, and many in the first. */
async function inLibrary(
  notebooks: number,
  work: (library: Library, section: SectionOfLibrary) => Promise<unknown>,
): Promise<number[]> {
  const library = testCore()
  await library.open()
  const db = library.core.db()
  const [book] = await readBuiltInBooks()
  if (!book) throw new Error('there are no books')
  const sections = Array.from({ length: notebooks }, (_, at) => {
    // Nobody has so many, but only one of each can be on the shelf.
    const notebookId = addBuiltInBook(db, { ...book, id: `book-${at}` as typeof book.id })
    return studiedUnitsOf(db, notebookId).map(({ id }) => ({ session, notebookId, sectionId: id }))
  })
  const [first] = sections.flat()
  if (!first) throw new Error('the book has no chapters')
  for (const section of [...sections.flat(), ...Array.from({ length: 100 }, () => first)])
    await library.call(calls.submitSignal, {
      ...section,
      blockId: `${section.sectionId}/6`,
      submission: {
        submissionId: crypto.randomUUID(),
        answer: BlockAnswer.of.diagnosticMcq({ selected: 0 }),
        confidence: 'certain',
        activeMs: 100,
        backgroundMs: 0,
        telemetry: Array.from({ length: 50 }, (_, at) => ({
          seq: at + 1,
          kind: 'selectOption' as const,
          monotonicMs: at,
          detail: { value: at },
        })),
      },
    })
  await work(library, first)
  const times = await repeat(20, async () => {
    const began = performance.now()
    await work(library, first)
    return performance.now() - began
  })
  library.core.close()
  removeFolder(library.folder)
  return times
}
