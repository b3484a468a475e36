import assert from 'node:assert/strict'
import { test } from 'node:test'
import { BlockAnswer, type SignalSubmission } from '../../../protocol/learning/blocks.ts'
import { ConceptCard } from '../../../protocol/learning/concept_card.ts'
import { OperationError } from '../../../protocol/wire/wire.ts'
import { buildConceptLessonBlocks } from './blocks_of_card.ts'
import { dismissFollowups, prepareFollowup } from './followups.ts'
import { gradeAnswer } from './grade_answer.ts'
import { isDue, newMemory, retrievability, strengthened, weakened } from './memory.ts'
import {
  isReviewDue,
  leaveSection,
  newStudyState,
  progressOf,
  sectionWindow,
  submitSignal,
} from './study_state.ts'

const card = ConceptCard.parse({
  title: '认知负荷',
  bridge: '你已经知道记忆有限。',
  hookQuestion: '为什么少即是多？',
  formula: '',
  diagnosticQuestion: '哪项说得对？',
  probePrompt: '说说看。',
  explanation: ['第一段', '第二段'],
  workedSteps: ['一', '二', '三'],
  contrastPairs: [{ title: '组块与堆积', caseA: '甲', caseB: '乙', takeaway: '看联系。' }],
  diagnosticOptions: [
    { id: 'right', text: '对', misconceptionLabel: '', feedback: '正是。' },
    { id: 'wrong', text: '错', misconceptionLabel: '夸大组块', feedback: '并非如此。' },
  ],
  correctOptionId: 'right',
  cloze: {
    prompt: '填空',
    template: '{{0}}、{{1}}和{{2}}',
    slotHints: ['', '', ''],
    answers: ['组块', '负荷', '组块'],
    distractors: ['无限', '所有'],
  },
  stepBugSpotter: { prompt: '找错', explanation: '第二步错了。', steps: ['a', 'b'], faultyStepIndex: 1 },
  tagGroups: [
    { title: '组块', tags: ['Chunk', '组合'] },
    { title: '负荷', tags: ['load'] },
    { title: '边界', tags: ['limit'] },
  ],
  diagram: { type: 'Text', text: 'x' },
  exhibit: { materialName: '材料', tableRows: [], formulaInUnicode: true },
  windowSizes: [4, 4, 3],
})
const section = { id: 'load', card, language: 'zh-CN' } as const
const { of } = BlockAnswer

test('each kind of answer is judged by the card alone', () => {
  const cloze = (...filledSlots: (number | undefined)[]) => of.tokenBankCloze({ filledSlots, revisions: 0 })
  const cases: readonly [BlockAnswer, correct: boolean, matched: string, missing: string, why: string][] = [
    [of.diagnosticMcq({ selected: 0 }), true, '', '', '正是。'],
    [of.diagnosticMcq({ selected: 1 }), false, '', '夸大组块', '并非如此。'],
    // The bank is 无限 组块 负荷 组块 所有: either of two equal words fits either slot.
    [cloze(1, 2, 3), true, '组块 负荷 组块', '', '依照因果和先后关系重新组织词元。'],
    [cloze(3, 2, 1), true, '组块 负荷 组块', '', '依照因果和先后关系重新组织词元。'],
    [cloze(0, undefined, 99), false, '', '组块 负荷 组块', '依照因果和先后关系重新组织词元。'],
    [of.stepBugSpotter({ selectedStep: 1 }), true, '', '', '第二步错了。'],
    [of.stepBugSpotter({ selectedStep: 7 }), false, '', '', '第二步错了。'],
    [
      of.flashcardRecall({ rating: 'recalled', flippedAtMs: 1 }),
      true,
      '',
      '',
      '先用线索重建要点，再对照原文核验。',
    ],
    [
      of.flashcardRecall({ rating: 'partial', flippedAtMs: 1 }),
      false,
      '',
      '',
      '先用线索重建要点，再对照原文核验。',
    ],
    [of.microOpenProbe({ text: 'chunks lower the LOAD up to a limit' }), true, '组块 负荷 边界', '', ''],
    [of.microOpenProbe({ text: '重新组合' }), false, '组块', '负荷 边界', '补充负荷、边界的证据和条件。'],
  ]
  for (const [answer, correct, matched, missing, explanation] of cases) {
    const grade = gradeAnswer({ tag: answer.tag } as never, answer, card, 'zh-CN')
    const { matchedPoints, missingPoints } = grade
    assert.deepEqual(
      [grade.correct, matchedPoints.join(' '), missingPoints.join(' '), grade.explanation],
      [correct, matched, missing, explanation],
      JSON.stringify(answer),
    )
  }
  for (const answer of [
    of.diagnosticMcq({ selected: 2 }),
    of.diagnosticMcq({ selected: -1 }),
    cloze(1, 2),
    cloze(1, 2, 3, 4),
  ])
    assert.throws(() => gradeAnswer({ tag: answer.tag } as never, answer, card, 'zh-CN'), OperationError)
  assert.throws(
    () => gradeAnswer({ tag: 'microOpenProbe' }, of.diagnosticMcq({ selected: 0 }), card, 'en'),
    OperationError,
  )
})

test('a card becomes eleven blocks that keep their ids and tell no answer', () => {
  const blocks = buildConceptLessonBlocks(section)
  assert.deepEqual(blocks, buildConceptLessonBlocks(section))
  assert.equal(new Set(blocks.map(({ id }) => id)).size, 11)
  const [brief, reading, worked, pairs, , question, cloze] = blocks.map(({ content }) => content)
  assert.deepEqual(
    [
      brief?.tag === 'sectionBrief' && brief.roadmap.map(({ focus }) => focus),
      reading?.tag === 'intensiveReading' && reading.sections.map(({ subheading }) => subheading),
      worked?.tag === 'fadedWorkedExample' && worked.steps.map(({ label, prompt }) => `${label} ${prompt}`),
      pairs?.tag === 'minimalPairGallery' && pairs.labelA,
      cloze?.tag === 'tokenBankCloze' && cloze.tokens,
    ],
    [
      ['第一段', '第二段', '第一段'],
      ['组块', '负荷'],
      ['第 1 步 为什么少即是多？', '第 2 步 负荷', '第 3 步 边界'],
      '情境甲',
      ['无限', '组块', '负荷', '组块', '所有'],
    ],
  )
  assert.doesNotMatch(JSON.stringify(question), /right|夸大组块|正是/)
})

const minute = 60_000
const day = 1440 * minute

test('what was right comes back later each time, what was wrong at once', () => {
  const fresh = newMemory(0)
  const sure = strengthened(fresh, true, 0)
  const unsure = strengthened(fresh, false, 0)
  const wrong = weakened(fresh, 0)
  assert.deepEqual(
    [fresh, sure, strengthened(sure, true, 0), unsure, wrong].map(({ dueAtMs }) => dueAtMs / minute),
    [1440, 2592, 4666, 207, -1 / 60],
  )
  assert.deepEqual(
    [isDue(fresh, 9 * day), isDue(sure, day), isDue(sure, 1.8 * day), isDue(wrong, 0)],
    [false, false, true, true],
  )
  assert.deepEqual([retrievability(fresh, -day), retrievability(fresh, day).toFixed(3)], [1, '0.900'])
})

/** Somebody who studies the section, one answer after the other. */
function student() {
  let state = newStudyState(card, 0)
  let sent = 0
  const submission = (answer: BlockAnswer, rest: Partial<SignalSubmission> = {}): SignalSubmission => ({
    submissionId: `answer-${++sent}`,
    answer,
    confidence: 'certain',
    activeMs: 5000,
    backgroundMs: 0,
    telemetry: [],
    ...rest,
  })
  const send = (blockId: string, signal: SignalSubmission) => {
    const judged = submitSignal(section, state, { blockId, submission: signal, nowMs: 0 })
    // As it comes back from where it is stored.
    state = JSON.parse(JSON.stringify(judged.state))
    return judged.result
  }
  return {
    submission,
    send,
    answer: (block: number | string, answer: BlockAnswer, rest?: Partial<SignalSubmission>) =>
      send(typeof block === 'number' ? `load/${block}` : block, submission(answer, rest)),
    followUp: (blockId: string, submissionId: string) => {
      const prepared = prepareFollowup(section, state, { blockId, submissionId })
      state = prepared.state
      return prepared.followup
    },
    dismiss: (blockId: string) => {
      state = dismissFollowups(state, blockId)
    },
    leave: () => {
      state = leaveSection(state)
    },
    get state() {
      return state
    },
    get progress() {
      return progressOf(section, state)
    },
    get window() {
      return sectionWindow(section, state)
    },
  }
}

const read = of.read()
const right = of.diagnosticMcq({ selected: 0 })
const wrong = of.diagnosticMcq({ selected: 1 })

test('an answer that is sent again counts once, and a changed one needs an id of its own', () => {
  const person = student()
  const signal = person.submission(of.tokenBankCloze({ filledSlots: [1, undefined, 3], revisions: 0 }))
  const result = person.send('load/7', signal)
  const { state } = person
  assert.deepEqual(person.send('load/7', signal), JSON.parse(JSON.stringify(result)))
  assert.deepEqual(person.state, state)
  assert.throws(() => person.send('load/6', signal), OperationError)
  assert.throws(() => person.send('load/7', { ...signal, confidence: 'uncertain' }), OperationError)
})

test('events out of order are refused', () => {
  const person = student()
  const event = (seq: number, monotonicMs: number) =>
    ({ seq, monotonicMs, kind: 'selectOption', detail: {} }) as const
  for (const telemetry of [
    [event(1, 10), event(1, 20)],
    [event(1, 20), event(2, 10)],
    [event(1, -1)],
    [event(1, 5001)],
  ])
    assert.throws(() => person.answer(6, right, { telemetry }), OperationError)
  assert.equal(person.answer(6, right, { telemetry: [event(1, 0), event(4, 5000)] }).recordedSeq, 4)
})

test('what comes next follows from the answer, how sure it was and how hard it came', () => {
  const clear = (seq: number) => ({ seq, monotonicMs: 0, kind: 'clearSlot', detail: {} }) as const
  const cases = [
    [6, right, {}, 'advance', 'standard'],
    [6, right, { confidence: 'uncertain' }, 'inlineConsolidation', 'standard'],
    [6, right, { activeMs: 95_000 }, 'reinforceAndAdvance', 'calmFocus'],
    [6, right, { telemetry: [clear(1), clear(2), clear(3)] }, 'reinforceAndAdvance', 'calmFocus'],
    [6, wrong, {}, 'inlineTargetedReview', 'standard'],
    [1, read, { confidence: 'uncertain' }, 'advance', 'standard'],
  ] as const
  for (const [block, answer, rest, nextAction, paceMode] of cases) {
    const { feedback, ...result } = student().answer(block, answer, rest)
    assert.deepEqual([feedback.nextAction, result.paceMode], [nextAction, paceMode], JSON.stringify(rest))
    assert.equal(feedback.reinforcementNote, nextAction === 'reinforceAndAdvance' ? '看联系。' : undefined)
  }
  const person = student()
  person.answer(6, wrong)
  assert.equal(person.answer(8, of.stepBugSpotter({ selectedStep: 0 })).paceMode, 'calmFocus')
  person.leave()
  assert.equal(person.state.paceMode, 'standard')
})

test('a follow-up that is answered settles the mistake; one that is skipped takes its own questions along', () => {
  const person = student()
  const { submissionId } = person.answer(6, wrong)
  assert.deepEqual(person.window.pendingFollowups, [
    { triggerBlockId: 'load/6', triggerSubmissionId: submissionId },
  ])
  const followup = person.followUp('load/6', submissionId)
  assert.deepEqual(person.followUp('load/6', submissionId), followup)
  const [clarifier, question] = followup.items
  assert.deepEqual(
    [followup.kind, clarifier?.content.tag === 'microClarifier' && clarifier.content.keyRule],
    ['targetedReview', '夸大组块。第二段'],
  )
  const questionId = question?.id ?? ''
  const again = person.answer(questionId, wrong)
  person.followUp(questionId, again.submissionId)
  assert.deepEqual(person.state.blocksNeedingReview, ['load/6', questionId])

  person.dismiss('load/6')
  const { blocksNeedingReview, followups } = person.state
  assert.deepEqual([blocksNeedingReview, followups, person.window.pendingFollowups], [['load/6'], [], []])
  person.answer(6, right)
  assert.equal(person.progress, 'inProgress')

  const next = person.answer(8, of.stepBugSpotter({ selectedStep: 0 }))
  const [, last] = person.followUp('load/8', next.submissionId).items
  assert.equal(person.answer(last?.id ?? '', right).feedback.nextAction, 'continueAfterFollowup')
  assert.deepEqual([person.state.blocksNeedingReview, person.state.followups], [[], []])
  assert.throws(() => person.followUp('load/6', 'never sent'), OperationError)
})

test('a section is mastered when every point has shown twice, and comes back when it fades', () => {
  const person = student()
  assert.deepEqual([person.progress, isReviewDue(person.state, 9 * day)], ['unstarted', false])
  for (const block of [1, 2, 3, 4]) person.answer(block, read)
  assert.deepEqual(
    [person.window.index, person.window.completedWindows, person.progress],
    [1, [0], 'inProgress'],
  )
  person.answer(6, right)
  person.answer(10, of.microOpenProbe({ text: 'chunk load limit' }))
  assert.equal(person.progress, 'inProgress')
  person.answer(8, of.stepBugSpotter({ selectedStep: 1 }))
  assert.equal(person.progress, 'mastered')
  assert.deepEqual([isReviewDue(person.state, day), isReviewDue(person.state, 30 * day)], [false, true])
  person.answer(6, wrong)
  assert.deepEqual([person.progress, isReviewDue(person.state, 0)], ['needsReview', true])
  assert.throws(() => sectionWindow(section, person.state, 3), OperationError)
})
