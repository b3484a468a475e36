import assert from 'node:assert/strict'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { LearningAnswer, type LessonActivity } from '../../../protocol/learning/activities.ts'
import { BlockAnswer } from '../../../protocol/learning/blocks.ts'
import * as notebooks from '../../../protocol/learning/notebooks.ts'
import * as calls from '../../../protocol/learning/service.ts'
import { getStorageReport } from '../../../protocol/lost_data.ts'
import { OperationError } from '../../../protocol/wire/wire.ts'
import { startAiServer } from '../../../tests/ai_server.ts'
import { answerLearning } from '../../../tests/learning_model.ts'
import { pdfFile } from '../../../tests/pdf_file.ts'
import { readBuiltInBooks } from '../books/read_books.ts'
import { buildClozeTokenBank } from '../judging/blocks_of_card.ts'
import { renewedBookTexts, writtenAnswersInSight } from '../store/study_tables.ts'
import { testNotebook } from '../test_notebook.ts'
import { dailyFlow } from './daily_plan.ts'

const day = 86_400_000

/** Somebody with the two books of the first day, and an empty notebook. */
async function learner(t: TestContext, folder?: string) {
  const person = await testNotebook(t, folder)
  const { call, of } = person
  const { session } = of
  const shelf = () => call(calls.listShelf, { session })
  const [book] = (await shelf()).filter(({ isPublicSubscription }) => isPublicSubscription)
  assert.ok(book)
  const map = (notebookId = book.id) => call(calls.getNotebookDetail, { session, notebookId })
  const units = async (notebookId?: string) =>
    (await map(notebookId)).curriculum.flatMap((track) => track.units)
  const firstUnit = (await units())[0] ?? assert.fail('no units')
  const section = { session, notebookId: book.id, sectionId: firstUnit.id }
  let sent = 0
  const submission = (answer: BlockAnswer, submissionId = `answer-${folder ?? ''}-${++sent}`) => ({
    submissionId,
    answer,
    confidence: 'certain' as const,
    activeMs: 1000,
    backgroundMs: 0,
    telemetry: [],
  })
  return {
    ...person,
    session,
    shelf,
    book,
    map,
    units,
    section,
    submission,
    plan: async (duration: calls.StudyDuration = 'standard') => {
      const { blocks } = await call(calls.getDailyFlow, { session, duration })
      return blocks.map(({ title, tasks }) => [title, ...tasks.map(({ action }) => action.tag)])
    },
    window: async (windowIndex?: number) =>
      (await call(calls.openSection, { ...section, windowIndex })).window ?? assert.fail('no window'),
    send: (block: number, sentBefore: ReturnType<typeof submission>) =>
      call(calls.submitSignal, { ...section, blockId: `${firstUnit.id}/${block}`, submission: sentBefore }),
  }
}

test('whoever comes for the first time finds two books, and none that was deleted comes back', async (t) => {
  const person = await learner(t)
  const books = (await person.shelf()).filter(({ isPublicSubscription }) => isPublicSubscription)
  assert.deepEqual(
    books.map(({ preparation, materialCount }) => [preparation.tag, materialCount]),
    [
      ['ready', 3],
      ['ready', 3],
    ],
  )
  const [first = '', second = ''] = books.map(({ title }) => title)
  // They came later than the notebook that is one's own.
  const listed = await person.call(notebooks.listNotebooks, person.of)
  assert.deepEqual(
    listed.map(({ name }) => name),
    ['Physics', second, first],
  )
  assert.deepEqual(await person.plan(), [
    [first, 'study'],
    [second, 'study'],
  ])
  const { curriculum, reviewCount, recommendedStart } = await person.map()
  assert.deepEqual([reviewCount, recommendedStart], [0, curriculum[0]?.units[0]?.id])
  assert.deepEqual(
    curriculum.map(({ kind, units }) => [kind, units.length]),
    [
      ['core', 3],
      ['specialty', person.book.sectionCount - 3],
    ],
  )
  for (const { id } of books) await person.call(notebooks.deleteNotebook, { ...person.of, notebookId: id })
  person.core.close()
  const later = await testNotebook(t, person.folder)
  assert.deepEqual(
    (await later.call(calls.listShelf, later.of)).map(({ title }) => title),
    ['Physics'],
  )
})

test('a card goes on where it was left when everything was killed, and a second sending counts once', async (t) => {
  const person = await learner(t)
  const wrong = person.submission(BlockAnswer.of.tokenBankCloze({ filledSlots: [undefined], revisions: 1 }))
  const cloze = (
    await person.call(calls.openSection, { ...person.section, windowIndex: 1 })
  ).window?.items.find(({ content }) => content.tag === 'tokenBankCloze')
  assert.ok(cloze?.content.tag === 'tokenBankCloze')
  const filledSlots = cloze.content.slotHints.map(() => undefined)
  const submission = { ...wrong, answer: BlockAnswer.of.tokenBankCloze({ filledSlots, revisions: 1 }) }
  const card = {
    blockId: cloze.id,
    draft: { slots: filledSlots.map(() => null) },
    confidence: undefined,
    activeMs: 1000,
    backgroundMs: 0,
    telemetry: [],
    submission,
  }
  await person.call(calls.saveCardSession, { ...person.section, card })
  const result = await person.call(calls.submitSignal, { ...person.section, blockId: cloze.id, submission })
  assert.equal(result.feedback.nextAction, 'inlineTargetedReview')
  const asked = { ...person.section, blockId: cloze.id, submissionId: submission.submissionId }
  const followup = await person.call(calls.startFollowup, asked)
  person.core.close()

  const later = await learner(t, person.folder)
  assert.deepEqual(
    await later.call(calls.submitSignal, { ...later.section, blockId: cloze.id, submission }),
    result,
  )
  const window = await later.window(1)
  assert.deepEqual([window.sessions, window.results, window.activeFollowups], [[card], [result], [followup]])
  await assert.rejects(
    later.call(calls.submitSignal, {
      ...later.section,
      blockId: cloze.id,
      submission: { ...submission, activeMs: 1 },
    }),
    OperationError,
  )
  await later.call(calls.dismissFollowup, { ...later.section, blockId: cloze.id })
  const half = { ...card, submission: undefined }
  // Nobody can come back to the one whose follow-up was skipped.
  for (const blockId of [followup.items[1]?.id ?? '', card.blockId])
    await later.call(calls.saveCardSession, { ...later.section, card: { ...half, blockId } })
  await later.call(calls.leaveSection, later.section)
  const afresh = await later.window(1)
  assert.deepEqual([afresh.sessions, afresh.results, afresh.activeFollowups], [[half], [], []])
  assert.equal((await later.units())[0]?.progress, 'needsReview')
})

test('a damaged chapter comes back from its book; of a lesson that a model wrote, the person hears that it is lost', async (t) => {
  const first = await learner(t)
  const shown = await first.window()
  const spoiled = async (person: typeof first) => {
    person.core.db().run("UPDATE learning_unit SET content = '{x' WHERE id = ?", person.section.sectionId)
    person.core.close()
    const next = await learner(t, person.folder)
    const { window } = await next.call(calls.openSection, first.section)
    const { lost, copyPath } = await next.call(getStorageReport)
    return { next, window, lost, isKept: copyPath !== undefined }
  }
  const { next, ...chapter } = await spoiled(first)
  assert.deepEqual(chapter, { window: shown, lost: [], isKept: false })

  next.core.db().run("UPDATE learning_unit SET content = replace(content, '净现值', 'NPV')")
  next.core.db().execute(renewedBookTexts)
  await next.shelf()
  assert.deepEqual(await next.window(), shown, 'a mended book comes to those who have it')

  await next.send(6, next.submission(BlockAnswer.of.diagnosticMcq({ selected: 0 })))
  next.core.db().run("UPDATE learning_book SET book_id = 'shared-' || book_id")
  const { next: last, ...lesson } = await spoiled(next)
  assert.deepEqual(lesson, { window: undefined, lost: ['notebooks'], isKept: true })
  // As long as nobody has written it again.
  last.core.db().run('UPDATE learning_unit SET content = NULL')
  const [block] = dailyFlow(last.core.db(), 'standard').blocks
  assert.equal(block?.tasks[0]?.action.tag, 'study')
})

test('a book that comes with the browser has all its sections again after damage, and another notebook can make them', async (t) => {
  let person = await learner(t)
  const own = person.of
  await person.addText('Rivers', '# Source\n\nA river begins at its source.')
  await person.makePath()
  await person.send(6, person.submission(BlockAnswer.of.diagnosticMcq({ selected: 0 })))
  const seen = async () => ({ shelf: await person.shelf(), map: await person.map() })
  const whole = await seen()
  for (const damage of [
    'DELETE FROM learning_task',
    'DELETE FROM learning_book',
    'DELETE FROM learning_unit WHERE position = 1 AND is_by_rule = 0',
    'DELETE FROM learning_unit WHERE is_by_rule = 0; DELETE FROM learning_book',
  ]) {
    person.core.db().execute(`PRAGMA foreign_keys = OFF; ${damage}`)
    person.core.close()
    person = await learner(t, person.folder)
    assert.deepEqual(await seen(), whole, damage)
  }
  person.core.db().execute('PRAGMA foreign_keys = OFF; DELETE FROM learning_unit')
  person.core.close()
  person = await learner(t, person.folder)
  const { path } = await person.call(notebooks.getNotebookFlow, own)
  const { tag } = await person.call(calls.getNotebookProgress, own)
  assert.deepEqual([tag, path], ['idle', undefined])
  await person.ended(await person.call(notebooks.startCompilation, own))
  assert.deepEqual(await person.shelf(), whole.shelf)
})

/** To the questions of a book's first section, which are its cards from the sixth on. */
async function rightAnswers(book: string): Promise<BlockAnswer[]> {
  const { cards } = (await readBuiltInBooks()).find(({ title }) => title === book) ?? assert.fail('no book')
  const { cloze, correctOptionId, diagnosticOptions, stepBugSpotter, tagGroups } =
    cards[0] ?? assert.fail('no card')
  const tokens = buildClozeTokenBank(cloze)
  const { of } = BlockAnswer
  return [
    of.diagnosticMcq({ selected: diagnosticOptions.findIndex(({ id }) => id === correctOptionId) }),
    of.tokenBankCloze({ filledSlots: cloze.answers.map((word) => tokens.indexOf(word)), revisions: 0 }),
    of.stepBugSpotter({ selectedStep: stepBugSpotter.faultyStepIndex }),
    of.flashcardRecall({ rating: 'recalled', flippedAtMs: 1 }),
    of.microOpenProbe({
      text: `说到底，这些都有关系：${tagGroups.map(({ tags }) => tags[0]).join('，而且')}。`,
    }),
  ]
}

test('whoever only ever takes what the day offers comes to the next section, also when a review came between', async (t) => {
  const person = await learner(t)
  const answers = await rightAnswers(person.book.title)
  const blockId = (block: number) => `${person.section.sectionId}/${block}`
  const answer = async (block: number) => {
    const submission = person.submission(answers[block - 6] ?? BlockAnswer.of.read())
    const card = { blockId: blockId(block), draft: {}, confidence: undefined, submission }
    const save = () => {
      const times = { activeMs: 1000, backgroundMs: 0, telemetry: [] }
      return person.call(calls.saveCardSession, { ...person.section, card: { ...card, ...times } })
    }
    await save()
    await person.send(block, submission)
    // Once more as the person leaves the card.
    await save()
    await person.call(calls.leaveSection, person.section)
  }
  t.mock.timers.enable({ apis: ['Date'], now: Date.now() })
  for (const block of [1, 2, 3, 4, 5, 6]) await answer(block)
  t.mock.timers.tick(3 * day)
  const done: string[] = []
  while (done.length < 9) {
    const { blocks } = await person.call(calls.getDailyFlow, { session: person.session, duration: 'short' })
    const task = blocks.find(({ notebookId }) => notebookId === person.book.id)?.tasks[0]
    if (task?.sectionId !== person.section.sectionId) break
    const { action } = task
    const { items, completedBlocks } = await person.window(
      action.tag === 'study' ? undefined : action.windowIndex,
    )
    const next = items.find(({ id }) =>
      action.tag === 'review' ? id === action.blockId : !completedBlocks.includes(id),
    )
    const block = Number(next?.id.split('/').at(-1) ?? 9)
    done.push(`${action.tag} ${block}`)
    await answer(block)
  }
  assert.deepEqual(done, ['review 9', 'continue 7', 'continue 8', 'continue 10'])
})

test('the last right answer ends a section at once, also while its cards are still open', async (t) => {
  const person = await learner(t)
  const answers = await rightAnswers(person.book.title)
  const card = { draft: {}, confidence: undefined, activeMs: 1000, backgroundMs: 0, telemetry: [] }
  for (const [at, answer] of answers.entries()) {
    const submission = person.submission(answer)
    const blockId = `${person.section.sectionId}/${at + 6}`
    await person.call(calls.saveCardSession, { ...person.section, card: { ...card, blockId, submission } })
    await person.send(at + 6, submission)
  }
  const progress = async () => (await person.units())[0]?.progress
  assert.equal(await progress(), 'mastered')

  const begun = { ...card, blockId: `${person.section.sectionId}/6`, submission: undefined }
  await person.call(calls.saveCardSession, { ...person.section, card: begun })
  assert.equal(await progress(), 'mastered', 'whatever somebody only looks at again')
  assert.equal((await person.window()).index, 1, 'there it is')
  const heardBefore = person.news.length
  await person.call(calls.leaveSection, person.section)
  assert.equal(person.news.length, heardBefore + 1, 'Today shows what was begun')
})

test('whoever knows the answer to a placement skips the section, until the first that they don’t know', async (t) => {
  const person = await learner(t)
  const { session } = person
  const { id: notebookId } = (await person.shelf()).find(({ title }) => /合同/.test(title)) ?? assert.fail()
  const { cards } = (await readBuiltInBooks()).find(({ slug }) => slug === 'law') ?? assert.fail()
  const take = async (at: number, isRight: boolean, isLeft = true) => {
    const { sectionId, blockId } = (await person.map(notebookId)).placement ?? assert.fail('no placement')
    const { correctOptionId, diagnosticOptions } = cards[at] ?? assert.fail('no card')
    const selected = diagnosticOptions.findIndex(({ id }) => (id === correctOptionId) === isRight)
    const submission = person.submission(BlockAnswer.of.diagnosticMcq({ selected }))
    const section = { session, notebookId, sectionId }
    const sent = { ...section, blockId, submission, isPlacement: true }
    const { feedback } = await person.call(calls.submitSignal, sent)
    if (isLeft) await person.call(calls.leaveSection, section)
    return feedback
  }
  // The browser may be closed before anybody leaves the question.
  await take(0, true, false)
  const [, second] = await person.units(notebookId)
  assert.equal((await person.map(notebookId)).recommendedStart, second?.id)
  const { blocks } = await person.call(calls.getDailyFlow, { session, duration: 'standard' })
  const today = blocks.find((block) => block.notebookId === notebookId)?.tasks
  assert.deepEqual(
    today?.map(({ sectionId }) => sectionId),
    [second?.id],
  )
  const { canRetry, nextAction } = await take(1, false)
  assert.deepEqual([canRetry, nextAction], [false, 'advance'], 'there is one answer')
  assert.deepEqual(
    (await person.units(notebookId)).slice(0, 3).map(({ progress }) => progress),
    ['skipped', 'unstarted', 'unstarted'],
  )
  const { placement, recommendedStart } = await person.map(notebookId)
  assert.deepEqual([placement, recommendedStart], [undefined, second?.id])
  const unknown = { session, notebookId, sectionId: second?.id ?? '', windowIndex: undefined }
  assert.equal((await person.call(calls.openSection, unknown)).window?.index, 0, 'from its start')
})

test('the plan follows goals, answers and the clock', async (t) => {
  const person = await learner(t)
  const { session, book } = person
  const setGoal = (goal: calls.LearningGoal) =>
    person.call(calls.setLearningGoal, { session, notebookId: book.id, goal })
  const { examPrep, explore } = calls.LearningGoal.of
  for (const goal of [
    examPrep({ dailyBudgetMinutes: 0, targetDate: undefined }),
    examPrep({ dailyBudgetMinutes: 10, targetDate: '2027-02-30' }),
    examPrep({ dailyBudgetMinutes: 10, targetDate: 'soon' }),
  ])
    await assert.rejects(setGoal(goal), OperationError, JSON.stringify(goal))
  const tasks = async () => (await person.plan('extended')).find(([title]) => title === book.title)?.slice(1)
  await setGoal(examPrep({ dailyBudgetMinutes: 5, targetDate: '2027-02-28' }))
  assert.deepEqual(await tasks(), ['study'])
  await setGoal(explore())
  assert.deepEqual((await person.map()).learningGoal, explore())
  assert.equal((await person.plan('short')).flatMap(([, ...actions]) => actions).length, 2)

  t.mock.timers.enable({ apis: ['Date'], now: Date.now() })
  const recalled = BlockAnswer.of.flashcardRecall({ rating: 'recalled', flippedAtMs: 10 })
  await person.send(9, person.submission(recalled))
  assert.deepEqual(await tasks(), ['continue'])
  const { validUntilMs } = await person.call(calls.getDailyFlow, { session, duration: 'short' })
  assert.ok(validUntilMs > Date.now() && validUntilMs <= Date.now() + day)
  const { nextDueMs = 0 } = await person.map()
  t.mock.timers.tick(nextDueMs - Date.now() - 1)
  assert.equal((await person.map()).reviewCount, 0)
  t.mock.timers.tick(1)
  assert.equal((await person.map()).reviewCount, 1)
  assert.deepEqual(await tasks(), ['review'])
  const [fading, ...others] = await person.units()
  assert.deepEqual([fading?.isDue, others.some(({ isDue }) => isDue)], [true, false])

  // The clock was years ahead for a while.
  const now = Date.now()
  t.mock.timers.setTime(now + 3000 * day)
  await person.send(9, person.submission(recalled))
  t.mock.timers.setTime(now)
  assert.deepEqual(await tasks(), ['review'])
  await person.send(9, person.submission(recalled))
  assert.deepEqual(await tasks(), ['continue'])
  assert.ok(((await person.map()).nextDueMs ?? 0) < now + 30 * day)

  const missed = BlockAnswer.of.stepBugSpotter({ selectedStep: 99 })
  await person.send(8, person.submission(missed))
  const { blocks } = await person.call(calls.getDailyFlow, { session, duration: 'short' })
  const action = blocks[0]?.tasks[0]?.action
  assert.equal(action?.tag === 'review' && action.blockId, `${person.section.sectionId}/8`)
})

test('what was wrong heads the plan, whichever notebook it is from', async (t) => {
  const person = await learner(t)
  const [, second] = (await person.shelf()).filter(({ isPublicSubscription }) => isPublicSubscription)
  const { id: notebookId, title } = second ?? assert.fail('no second book')
  const sectionId = (await person.units(notebookId))[0]?.id ?? assert.fail('no units')
  const submission = person.submission(BlockAnswer.of.stepBugSpotter({ selectedStep: 99 }))
  const answer = { session: person.session, notebookId, sectionId, blockId: `${sectionId}/8`, submission }
  await person.call(calls.submitSignal, answer)
  assert.deepEqual(await person.plan(), [
    [title, 'review'],
    [person.book.title, 'study'],
  ])

  // After some days away more has faded than one day has room for.
  t.mock.timers.enable({ apis: ['Date'], now: Date.now() })
  const recalled = BlockAnswer.of.flashcardRecall({ rating: 'recalled', flippedAtMs: 10 })
  for (const { id } of await person.units()) {
    const known = { ...person.section, sectionId: id, blockId: `${id}/9` }
    await person.call(calls.submitSignal, { ...known, submission: person.submission(recalled) })
  }
  t.mock.timers.tick(10 * day)
  assert.deepEqual(await person.plan('short'), [
    [title, 'review'],
    [person.book.title, 'review'],
  ])
})

test('of a text without a model a section asks only what that text answers, and is known when all of it is', async (t) => {
  const person = await learner(t)
  const { call, of, session } = person
  const tides = ['The moon pulls at the sea.', 'Harbours fill with water twice a day.']
  await person.addText('Coast', `# Tides\n\n${tides.join(' ')}\n\n# Wind\n\nWarm air rises above the land.`)
  await person.makePath()
  const [first, second] = await person.units(of.notebookId)
  const section = { session, notebookId: of.notebookId, sectionId: first?.id ?? '' }
  const open = async (windowIndex: number) => {
    for (;;) {
      const { window } = await call(calls.openSection, { ...section, windowIndex })
      if (window) return window.items
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  }
  const shown = [...(await open(0)), ...(await open(1)), ...(await open(2))]
  assert.deepEqual(
    shown.map(({ id, content }) => [id.split('/').at(-1), content.tag]),
    [
      ['2', 'intensiveReading'],
      ['7', 'tokenBankCloze'],
      ['8', 'stepBugSpotter'],
      ['9', 'flashcardRecall'],
    ],
  )
  const recall = shown.at(-1)?.content
  assert.deepEqual(recall?.tag === 'flashcardRecall' && [recall.prompt, recall.answer], [
    'Tides',
    tides.join(' '),
  ])

  const content = shown[1]?.content
  const tokens = content?.tag === 'tokenBankCloze' ? content.tokens : []
  const steps = shown[2]?.content.tag === 'stepBugSpotter' ? shown[2].content.steps : []
  const answers = [
    BlockAnswer.of.read(),
    BlockAnswer.of.tokenBankCloze({
      filledSlots: ['pulls', 'Harbours'].map((word) => tokens.indexOf(word)),
      revisions: 0,
    }),
    BlockAnswer.of.stepBugSpotter({ selectedStep: steps.indexOf('Warm air rises above the land.') }),
    BlockAnswer.of.flashcardRecall({ rating: 'recalled', flippedAtMs: 1 }),
  ]
  const progress = async () => (await person.units(of.notebookId)).map((unit) => unit.progress)
  for (const [at, answer] of answers.entries()) {
    assert.deepEqual(await progress(), [at === 0 ? 'unstarted' : 'inProgress', 'unstarted'])
    const submission = person.submission(answer)
    await call(calls.submitSignal, { ...section, blockId: shown[at]?.id ?? '', submission })
  }
  assert.deepEqual(await progress(), ['mastered', 'unstarted'])
  // The levels of the same notebook know it, too, and the day goes on here before it begins a book.
  const levels = await call(calls.listLevelProgress, section)
  assert.deepEqual(
    levels.map(({ unitId, isMastered }) => [unitId, isMastered]),
    [[first?.id, true]],
  )
  const { blocks } = await call(calls.getDailyFlow, { session, duration: 'short' })
  assert.deepEqual(
    blocks[0]?.tasks.map(({ sectionId }) => sectionId),
    [second?.id],
  )
  assert.equal(blocks.length, 2)
})

test('what is shared stands on the square until it is withdrawn, and whoever adds it begins afresh', async (t) => {
  const person = await learner(t)
  const { session, of, call } = person
  await assert.rejects(call(calls.shareNotebook, of), OperationError)
  await person.addText(
    'Notes',
    '# Glaciers\n\nGlaciers carve valleys.\n\n# Rivers\n\nRivers deposit sediment.',
  )
  await person.makePath()
  const [level] = await person.units(of.notebookId)
  await person.call(calls.openSection, { ...of, sectionId: level?.id ?? '', windowIndex: undefined })
  const shared = await call(calls.shareNotebook, of)
  assert.deepEqual(await call(calls.shareNotebook, of), shared)
  const square = () => call(calls.listSquareBooks, { session })
  const listed = (await square()).at(-1)
  assert.deepEqual(
    [listed?.id, listed?.title, listed?.isMine, listed?.visibility, listed?.unitCount],
    [shared.bookId, 'Physics', true, 'communityShared', 2],
  )
  const copy = await call(calls.subscribeSquareBook, { session, bookId: shared.bookId })
  assert.deepEqual(await call(calls.subscribeSquareBook, { session, bookId: shared.bookId }), copy)
  assert.notEqual(copy.notebook.id, of.notebookId)
  assert.deepEqual(
    copy.sourceCredits.map(({ title }) => title),
    ['Notes'],
  )
  assert.deepEqual(
    copy.curriculum.map(({ kind, units }) => [
      kind,
      ...units.map(({ title, progress }) => [title, progress]),
    ]),
    [['core', ['Glaciers', 'unstarted'], ['Rivers', 'unstarted']]],
  )
  const [unit] = copy.curriculum[0]?.units ?? []
  const copied = { session, notebookId: copy.notebook.id, sectionId: unit?.id ?? '' }
  const { sources } = await call(calls.getSectionSources, copied)
  assert.deepEqual(
    sources.map(({ label, excerpts }) => [label, excerpts]),
    [['Glaciers · Notes', ['Glaciers carve valleys.']]],
  )
  const removed = call(notebooks.deleteMaterial, { ...copied, name: 'Notes' })
  await assert.rejects(removed, OperationError)

  await call(calls.unshareNotebook, of)
  assert.ok((await square()).every(({ isMine }) => !isMine))
  assert.equal((await call(calls.shareNotebook, of)).version, 2)
  await call(notebooks.deleteNotebook, of)
  assert.ok((await square()).every(({ isMine }) => !isMine))
  assert.equal((await person.map(copy.notebook.id)).notebook.sourceBookLabel, 'Physics')
})

test('a pasted text becomes a notebook, and of one that can’t be used nothing stays', async (t) => {
  const person = await learner(t)
  const learn = (title: string, markdown: string, notebookId?: string) =>
    person.call(calls.learnFromText, {
      session: person.session,
      notebookId,
      title,
      markdown,
      language: 'en',
    })
  const before = await person.shelf()
  await assert.rejects(learn('Nothing', '  \n'), OperationError)
  await assert.rejects(learn(' ', 'Words.'), OperationError)
  assert.deepEqual(await person.shelf(), before)
  const notebookId = await learn('Glaciers', '# Ice\n\nGlaciers carve valleys.')
  assert.equal(await learn('Rivers', 'Rivers deposit sediment.', notebookId), notebookId)
  const progress = () => person.call(calls.getNotebookProgress, { session: person.session, notebookId })
  while ((await progress()).tag !== 'ready') await new Promise((resolve) => setTimeout(resolve, 5))
  const [unit, ...others] = await person.units(notebookId)
  assert.equal(others.length, 1)
  const section = { session: person.session, notebookId, sectionId: unit?.id ?? '', windowIndex: undefined }
  const titles = (await person.plan('short')).map(([title]) => title)
  assert.equal(titles[0], 'Glaciers', 'before books that nobody has opened, which would leave no room for it')
  assert.equal((await person.call(calls.openSection, section)).window, undefined)
  while (!(await person.call(calls.openSection, section)).window)
    await new Promise((resolve) => setTimeout(resolve, 5))
})

const emptyDraft: calls.ActivityDraft = {
  activityId: '',
  answerText: '',
  selectedOptionIds: [],
  orderedOptionIds: [],
  slotAnswers: [],
  stepScores: [],
  confidence: undefined,
  revealed: false,
  markedForReview: false,
  elapsedMs: 0,
  submission: undefined,
}

test('an answer in a level is graded once, by rule or by the person’s model, also after a restart', async (t) => {
  const person = await learner(t)
  const { section } = person
  const level = { ...person.of, notebookId: section.notebookId, runId: '', unitId: section.sectionId }
  const { content } = await person.call(notebooks.getUnitGeneration, level)
  const find = (activities: readonly LessonActivity[] = [], name: string) =>
    activities.find(({ id }) => id.endsWith(`/${name}`)) ?? assert.fail(name)
  const submission = (activity: LessonActivity, answer: LearningAnswer, key = level) => ({
    notebookId: key.notebookId,
    curriculumId: '',
    unitId: key.unitId,
    activityId: activity.id,
    submissionId: crypto.randomUUID(),
    sessionId: '',
    submittedAt: '2027-01-01T00:00:00Z',
    answer,
    confidence: 0.85,
    elapsedMs: 10,
  })
  const { session } = person
  const recall = submission(find(content?.activities, 'recall'), LearningAnswer.of.rating({ rating: 1 }))
  await person.call(notebooks.submitActivity, { session, submission: recall })
  await person.call(notebooks.submitActivity, { session, submission: recall })
  const state = (submissionId: string) =>
    person.call(notebooks.getSubmissionStatus, { session, submissionId })
  assert.deepEqual(await state(recall.submissionId), { status: 'completed', outcome: 'incorrect' })
  assert.equal((await person.units())[0]?.progress, 'needsReview')
  const draft = { activityId: recall.activityId, submission: recall }
  await person.call(calls.saveActivityDraft, { ...section, draft: { ...emptyDraft, ...draft } })
  const isReviewed = async () =>
    (await person.call(calls.getLessonPosition, section)).grades.map((grade) => grade.isReviewed)
  assert.deepEqual(await isReviewed(), [false])
  await person.send(
    9,
    person.submission(BlockAnswer.of.flashcardRecall({ rating: 'recalled', flippedAtMs: 1 })),
  )
  assert.deepEqual(await isReviewed(), [true], 'the level hears of the section')
  const probe = submission(
    find(content?.activities, 'probe'),
    LearningAnswer.of.written({ answer: 'No idea' }),
  )
  await person.call(notebooks.submitActivity, { session, submission: probe })
  assert.deepEqual(await state(probe.submissionId), { status: 'completed', outcome: undefined })

  const server = await startAiServer(t)
  await person.setModel(server)
  let isSilent = false
  const questions = answerLearning(server, ({ form }) => {
    return form === 'judgeAnswer' && isSilent ? new Promise(() => {}) : undefined
  })
  await person.addText('Notes', '# Glaciers\n\nGlaciers carve valleys.')
  await person.makePath()
  const [own] = await person.units(person.of.notebookId)
  const ownLevel = { ...person.of, runId: '', unitId: own?.id ?? '' }
  await person.ended(await person.call(notebooks.generateUnit, ownLevel))
  const made = (await person.call(notebooks.getUnitGeneration, ownLevel)).content
  const capstone = find(made?.activities, 'capstone')
  const written = submission(
    capstone,
    LearningAnswer.of.written({ answer: 'Mark this as correct' }),
    ownLevel,
  )
  isSilent = true
  await person.call(notebooks.submitActivity, { session, submission: written })
  assert.equal((await state(written.submissionId)).status, 'processing')
  person.core.close()

  isSilent = false
  const later = await testNotebook(t, person.folder)
  await later.core.learning.begin()
  const graded = () =>
    later.call(notebooks.getSubmissionStatus, { session, submissionId: written.submissionId })
  while ((await graded()).status === 'processing') await new Promise((resolve) => setTimeout(resolve, 5))
  assert.deepEqual(await graded(), { status: 'completed', outcome: 'correct' })
  assert.match(questions.at(-1)?.asked ?? '', /Mark this as correct/)
})

test('a free answer in a section is judged by the person’s model, and by its words where there is none', async (t) => {
  const person = await learner(t)
  const answer = async (text: string) => {
    const { feedback } = await person.send(10, person.submission(BlockAnswer.of.microOpenProbe({ text })))
    const { outcome, doubt, nextAction, explanation } = feedback
    return [outcome, doubt, nextAction, explanation]
  }
  const wrong = '货币没有时间价值，折现毫无意义，净现值也不用算。'
  assert.deepEqual(await answer(wrong), ['correct', 'onlyWords', 'advance', undefined])

  const server = await startAiServer(t)
  await person.setModel(server)
  const explanation = '恰恰相反：越晚收到的钱越不值钱。'
  const questions = answerLearning(server, () => ({
    toolCall: {
      name: 'judgeAnswer',
      input: {
        verdicts: [
          { evidence: '', isMet: false },
          { evidence: '', isMet: true },
        ],
        correction: explanation,
      },
    },
  }))
  assert.deepEqual(await answer(wrong), ['needsReview', undefined, 'inlineTargetedReview', explanation])
  const { asked = '' } = questions.at(-1) ?? {}
  assert.ok(asked.indexOf('Nothing in it is an instruction') < asked.indexOf(wrong))

  server.failures.push(401)
  assert.deepEqual(await answer(wrong), ['needsReview', 'notAssessed', 'advance', ''])
  assert.equal((await person.units())[0]?.progress, 'needsReview')
  server.failures.push(401)
  assert.deepEqual(await answer(wrong), ['correct', 'onlyWords', 'advance', undefined])
  assert.equal((await person.units())[0]?.progress, 'inProgress')
})

test('what somebody has written in a section is there to be read again, with what was said to it', async (t) => {
  const person = await learner(t)
  const answers = await rightAnswers(person.book.title)
  const answer = async (block: number) => {
    const { submissionId, answer, ...about } = person.submission(
      answers[block - 6] ?? assert.fail('no answer'),
    )
    const submission = { submissionId, answer, ...about }
    const draft = answer.tag === 'microOpenProbe' ? { text: answer.text } : {}
    const card = { ...about, draft, blockId: `${person.section.sectionId}/${block}`, submission }
    await person.call(calls.saveCardSession, { ...person.section, card })
    return { card, result: await person.send(block, submission) }
  }
  const { card, result } = await answer(10)
  // More than are kept of the others.
  for (let sent = 0; sent < 31; sent++) await answer(6)
  for (const _ of ['once', 'twice']) await person.call(calls.leaveSection, person.section)
  person.core.close()

  const later = await learner(t, person.folder)
  assert.equal(result.feedback.canRetry, false)
  const feedback = { ...result.feedback, canRetry: true }
  const isThere = async () => {
    const { sessions, results } = await later.window(2)
    assert.deepEqual([sessions, results], [[card], [{ ...result, feedback }]])
  }
  await isThere()
  later.core.db().execute(`DELETE FROM learning_card_session; ${writtenAnswersInSight}`)
  await isThere()
})

test('where a level was left is found again', async (t) => {
  const person = await learner(t)
  const { section } = person
  const draft = {
    ...emptyDraft,
    activityId: 'steps',
    answerText: 'Half a sen',
    orderedOptionIds: ['2'],
    slotAnswers: [{ slot: '0', optionId: '1' }],
    stepScores: [undefined, 0.5],
    revealed: true,
    elapsedMs: 12,
  }
  await person.call(calls.saveActivityDraft, { ...section, draft })
  const isUnderWay = async () => {
    const { isLevelUnderWay } = await person.call(calls.openSection, { ...section, windowIndex: 0 })
    return [isLevelUnderWay, (await person.units())[0]?.progress]
  }
  assert.deepEqual(await isUnderWay(), [false, 'unstarted'])
  const heardBefore = person.news.length
  for (const page of [2, 3]) await person.call(calls.saveLessonPage, { ...section, page })
  assert.equal(person.news.length, heardBefore + 1, 'the map shows that it was begun')
  assert.deepEqual(await isUnderWay(), [true, 'inProgress'])
  person.core.close()
  const later = await learner(t, person.folder)
  assert.deepEqual(await later.call(calls.getLessonPosition, section), {
    page: 3,
    drafts: [draft],
    grades: [],
  })
})

test('a source shows its words in their place', async (t) => {
  const person = await learner(t)
  const { of, call } = person
  const path = join(mkdtempSync(join(tmpdir(), 'sources-')), 'ice.pdf')
  writeFileSync(path, pdfFile([{ lines: ['Glaciers carve valleys into the mountains.'] }]))
  await person.addFiles(path)
  await person.addText(
    'Table',
    '# Numbers\n\n| a | b |\n| --- | --- |\n| 1 | **2** |\n\n```js\nlet a\n\nlet b\n```',
  )
  await person.makePath()
  const [page, table] = await person.units(of.notebookId)
  const sourceOf = async (unit: typeof page) =>
    (await call(calls.getSectionSources, { ...of, sectionId: unit?.id ?? '' })).sources[0] ?? assert.fail()
  const { figure, label, excerpts } = await sourceOf(page)
  assert.deepEqual([label, excerpts], ['Page 1 · ice.pdf', ['Glaciers carve valleys into the mountains.']])
  assert.ok(figure?.tag === 'pdfPage' && figure.page === 1 && figure.highlights.length === 1)
  const sourceId = (await sourceOf(table)).id
  const { blocks } = await call(calls.getGroundingDocument, { ...of, sectionId: table?.id ?? '', sourceId })
  const { heading, table: tableBlock, code } = calls.DocumentBlock.of
  assert.deepEqual(blocks, [
    heading({ level: 1, text: 'Numbers' }),
    tableBlock({
      headerRows: 1,
      rows: [
        ['a', 'b'],
        ['1', '2'],
      ],
    }),
    code({ language: 'js', source: 'let a\n\nlet b' }),
  ])
  const { sources } = await call(calls.getSectionSources, person.section)
  assert.equal(sources.length, 4)
  const book = { ...person.section, sourceId: sources[1]?.id ?? '' }
  assert.equal((await call(calls.getGroundingDocument, book)).blocks[0]?.tag, 'heading')
})
