import assert from 'node:assert/strict'
import { test } from 'node:test'
import { BlockAnswer, type SignalSubmission } from '../../../../protocol/learning/blocks.ts'
import type { SectionWindow } from '../../../../protocol/learning/service.ts'
// The window that the modules below ask for.
import '../../../../tests/test_window.ts'

const { store } = await import('../../../platform/store.ts')
const { learningRepository } = await import('../../learning_repository.ts')
const { CardStudy, cardStudy, closeSection } = await import('./card_study.ts')

type Repository = typeof learningRepository

async function resultOf<T>(asked: Promise<{ readonly outcome: string; readonly value?: T }>): Promise<T> {
  const { outcome, value } = await asked
  assert.equal(outcome, 'success')
  return value as T
}

/** The first section of the first book, from whose second window somebody has a card. */
async function openCard(tag: string) {
  const notebookId = (await resultOf(learningRepository.listShelf()))[0]?.id ?? ''
  const { curriculum } = await resultOf(learningRepository.getNotebookDetail(notebookId))
  const section = { notebookId, sectionId: curriculum[0]?.units[0]?.id ?? '' }
  const readWindow = async (): Promise<SectionWindow> =>
    (await resultOf(learningRepository.openSection(section, 1))).window ?? assert.fail('no window')
  const window = await readWindow()
  const block = window.items.find(({ content }) => content.tag === tag) ?? assert.fail(`no ${tag}`)
  return { section, block, window, readWindow }
}

test('a card, its result and the way round it has begun are there again after a restart', async () => {
  const { section, block, window, readWindow } = await openCard('stepBugSpotter')
  const study = new CardStudy({ section, block, window })
  const leave = study.show()
  const choose = async (selected: number) => {
    study.changeDraft({ selected })
    return study.submit(BlockAnswer.of.stepBugSpotter({ selectedStep: selected }))
  }
  // One of two different steps is wrong.
  if ((await choose(0))?.feedback.outcome === 'correct') {
    study.answerAgain()
    await choose(1)
  }
  await study.startFollowup()
  const [first] = store.get(study.provider).followup?.items ?? []
  assert.ok(first)
  const nested = new CardStudy({ section, block: first, window: await readWindow() })
  await nested.submit(BlockAnswer.of.read())
  study.advanceFollowup()
  leave()

  const later = new CardStudy({ section, block, window: await readWindow() })
  assert.deepEqual(store.get(later.provider), store.get(study.provider))
  assert.equal(store.get(later.provider).followupAt, 1)
  assert.equal(later.wasInterrupted, false)

  // Done elsewhere, it is asked for no more.
  await learningRepository.dismissFollowup(section, block.id)
  later.comeBack(await readWindow())
  const { followup, offersFollowup } = store.get(later.provider)
  assert.deepEqual([followup, offersFollowup], [undefined, false])
})

test('a card that comes back is the same one, until its section closes', async () => {
  const card = await openCard('tokenBankCloze')
  const study = cardStudy(card)
  study.changeDraft({ activeSlot: 1 })
  assert.equal(cardStudy(card), study)
  await closeSection(card.section)
  const again = cardStudy({ ...card, window: await card.readWindow() })
  assert.notEqual(again, study)
  assert.deepEqual(store.get(again.provider).draft, store.get(study.provider).draft)
  await closeSection(card.section)
})

test('what failed is sent again as it was, and a changed answer as another one', async () => {
  const { section, block, window, readWindow } = await openCard('diagnosticMcq')
  const sent: SignalSubmission[] = []
  const calls = {
    ...learningRepository,
    submitSignal: async (...[, , submission]: Parameters<Repository['submitSignal']>) => {
      sent.push(submission)
      return { outcome: 'failure', operation: '', error: new Error('the core has ended') } as const
    },
  }
  const study = new CardStudy({ section, block, window, calls })
  const answer = (selected: number) => {
    study.changeDraft({ selected })
    return BlockAnswer.of.diagnosticMcq({ selected })
  }
  // The second press of two is none.
  await Promise.all([study.submit(answer(0)), study.submit(answer(0))])
  assert.ok(store.get(study.provider).error)
  await study.submit(answer(0))
  await study.submit(answer(1))
  study.chooseConfidence('uncertain')
  await study.submit(answer(1))
  assert.equal(sent.length, 4)
  assert.deepEqual(sent[0], sent[1])
  assert.equal(new Set(sent.map(({ submissionId }) => submissionId)).size, 3)
  assert.deepEqual(
    sent.map(({ confidence, telemetry }) => [confidence, telemetry.length]),
    [
      ['certain', 1],
      ['certain', 1],
      ['certain', 2],
      ['uncertain', 4],
    ],
  )

  const isSentAgain = async () => {
    const { sessions } = await readWindow()
    return new CardStudy({ section, block, window: { ...window, sessions } }).wasInterrupted
  }
  assert.equal(await isSentAgain(), true)
  // Nobody has submitted that one.
  study.changeDraft({ selected: 2 })
  study.save()
  assert.equal(await isSentAgain(), false)
})
