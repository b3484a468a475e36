import assert from 'node:assert/strict'
import { test } from 'node:test'
import { LearningAnswer, type LearningOutcome } from '../../../protocol/learning/activities.ts'
import { BlockAnswer, type SignalSubmission } from '../../../protocol/learning/blocks.ts'
import { ConceptCard } from '../../../protocol/learning/concept_card.ts'
import { OperationError } from '../../../protocol/wire/wire.ts'
import { activitiesOfLevel, type PractisedLevel } from './activities_of_level.ts'
import { activitiesOfPassage } from './activities_of_passage.ts'
import { buildConceptLessonBlocks } from './blocks_of_card.ts'
import { dismissFollowups, prepareFollowup } from './followups.ts'
import { gradeAnswer } from './grade_answer.ts'
import { outcomeOf, reviewOf } from './judge_activity.ts'
import { newMemory, strengthened, weakened } from './memory.ts'
import { sentencesIn } from './sentences.ts'
import {
  type ConceptStudyState,
  countOutcome,
  leaveSection,
  newStudyState,
  progressOf,
  reviewDueMs,
  submitSignal,
} from './study_state.ts'
import { sectionWindow } from './study_windows.ts'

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
  const cases: readonly (readonly [
    BlockAnswer,
    correct: boolean,
    matched: string,
    missing: string,
    why: string,
  ])[] = [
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
    [
      of.microOpenProbe({ text: '把几样东西重新组合' }),
      false,
      '组块',
      '负荷 边界',
      '补充负荷、边界的证据和条件。',
    ],
    // Nothing is said about them.
    ...['Chunk, load, limit', '说说看。'].map(
      (text) =>
        [
          of.microOpenProbe({ text }),
          false,
          '',
          '组块 负荷 边界',
          '补充组块、负荷、边界的证据和条件。',
        ] as const,
    ),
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
      ['第 1 步 先做什么？', '第 2 步 接着做什么？', '第 3 步 最后做什么？'],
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
    [fresh, sure, strengthened(sure, true, sure.dueAtMs), unsure, wrong].map(
      ({ dueAtMs }) => dueAtMs / minute,
    ),
    [1440, 2592, 2592 + 4666, 207, -1 / 60],
  )
  assert.equal(strengthened(sure, true, 5 * minute), sure, 'the same sitting is the same review')
})

/** Somebody who studies the section, one answer after the other. */
function student() {
  let nowMs = 0
  let state = newStudyState(card, nowMs)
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
    const judged = submitSignal(section, state, { blockId, submission: signal, nowMs })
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
    wait: (ms: number) => {
      nowMs += ms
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
const recalled = of.flashcardRecall({ rating: 'recalled', flippedAtMs: 1 })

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
    // The misconception is no rule.
    ['targetedReview', '看联系。'],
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

  const mixedUp = person.answer(7, of.tokenBankCloze({ filledSlots: [0, 1, 2], revisions: 0 }))
  const [, gaps] = person.followUp('load/7', mixedUp.submissionId).items
  person.answer(gaps?.id ?? '', of.tokenBankCloze({ filledSlots: [1, 2, 3], revisions: 0 }))
  assert.ok(person.state.completedBlocks.includes('load/7'), 'the same gaps once more')

  const next = person.answer(8, of.stepBugSpotter({ selectedStep: 0 }))
  const [, last] = person.followUp('load/8', next.submissionId).items
  const found = person.answer(last?.id ?? '', of.stepBugSpotter({ selectedStep: 1 }))
  assert.equal(found.feedback.nextAction, 'continueAfterFollowup')
  assert.deepEqual([person.state.blocksNeedingReview, person.state.followups], [[], []])
  person.answer(9, recalled)
  person.answer(10, of.microOpenProbe({ text: 'a chunk lowers the load up to a limit' }))
  assert.equal(person.progress, 'mastered')
  assert.throws(() => person.followUp('load/6', 'never sent'), OperationError)
})

test('behind the last window comes what was left out before', () => {
  const person = student()
  person.answer(9, recalled)
  assert.equal(person.window.index, 2)
  person.answer(10, of.microOpenProbe({ text: 'a chunk lowers the load up to a limit' }))
  person.answer(11, read)
  assert.deepEqual([person.window.index, person.window.openWindows], [0, [0, 1]])
})

test('a card that comes back in time leads nobody away from where they were', () => {
  const person = student()
  for (const block of [1, 2, 3, 4]) person.answer(block, read)
  person.answer(6, right)
  person.wait(3 * day)
  person.answer(9, recalled)
  assert.equal(person.window.index, 1)
  person.answer(6, wrong)
  assert.deepEqual([person.window.index, person.window.openWindows], [1, [1, 2]])
})

test('a card that is tried again has one question about it, and none once it is right', () => {
  const person = student()
  person.answer(6, wrong)
  const { submissionId } = person.answer(6, wrong)
  assert.deepEqual(person.window.pendingFollowups, [
    { triggerBlockId: 'load/6', triggerSubmissionId: submissionId },
  ])
  person.followUp('load/6', submissionId)
  person.answer(6, right)
  assert.deepEqual([person.state.followups, person.window.pendingFollowups], [[], []])
})

test('a right answer settles all that its mistake comes from, and a new mistake takes the place of the last one', () => {
  const person = student()
  const followUp = (blockId: string) =>
    person.followUp(blockId, person.answer(blockId, wrong).submissionId).items[1]?.id ?? ''
  const abandoned = followUp('load/6')
  person.answer(abandoned, wrong)
  const question = followUp('load/6')
  assert.deepEqual(person.state.blocksNeedingReview, ['load/6'])
  const nested = followUp(question)
  assert.deepEqual(person.window.cardsToReview, [{ windowIndex: 1, blockId: 'load/6' }])
  person.answer(nested, right)
  assert.deepEqual([person.window.cardsToReview, person.state.followups], [[], []])
})

test('without a model half an answer is no mistake, and one in other words proves and weakens nothing', () => {
  const half = student()
  const { feedback } = half.answer(10, of.microOpenProbe({ text: '把几样东西重新组合' }))
  assert.deepEqual([feedback.nextAction, feedback.doubt], ['advance', 'onlyWords'])
  assert.deepEqual([half.state.completedBlocks, half.state.blocksNeedingReview], [['load/10'], []])
  const other = student()
  const { points } = other.state
  const { feedback: noted } = other.answer(10, of.microOpenProbe({ text: '脑子一次装不下太多' }))
  assert.deepEqual(
    [noted.doubt, noted.explanation, noted.missingPoints],
    ['otherWords', '第一段\n\n第二段', []],
  )
  const { completedBlocks, blocksNeedingReview } = other.state
  assert.deepEqual([completedBlocks, blocksNeedingReview], [['load/10'], []])
  assert.deepEqual(other.state.points, points)
})

test('old answers go when the section is left, unless they still ask for something', () => {
  const person = student()
  const missed = person.answer(6, wrong)
  for (let time = 0; time < 40; time++) person.answer(1, read)
  person.leave()
  const { answers } = person.state
  assert.deepEqual(
    [answers.length, answers[0]?.result.submissionId, person.state.paceMode],
    [31, missed.submissionId, 'standard'],
  )
})

test('a section is mastered when every point has shown twice, and comes back when it fades', () => {
  const person = student()
  assert.deepEqual([person.progress, reviewDueMs(person.state)], ['unstarted', undefined])
  for (const block of [1, 2, 3, 4]) person.answer(block, read)
  assert.deepEqual([person.window.index, person.window.progress, person.progress], [1, 1 / 3, 'inProgress'])
  person.answer(6, right)
  person.answer(10, of.microOpenProbe({ text: 'a chunk lowers the load up to a limit' }))
  assert.equal(person.progress, 'inProgress')
  person.answer(8, of.stepBugSpotter({ selectedStep: 1 }))
  person.answer(9, recalled)
  assert.equal(person.progress, 'inProgress', 'one question is still open')
  person.answer(7, of.tokenBankCloze({ filledSlots: [1, 2, 3], revisions: 0 }))
  assert.equal(person.progress, 'mastered')
  const due = reviewDueMs(person.state) ?? 0
  assert.ok(due > day && due < 30 * day)
  person.answer(6, wrong)
  assert.deepEqual([person.progress, reviewDueMs(person.state)], ['needsReview', 0])
  assert.equal(person.window.index, 1, 'there it is')
  assert.throws(() => sectionWindow(section, person.state, 3), OperationError)
})

const practised: PractisedLevel = {
  id: 'load',
  content: {
    card: {
      ...card,
      contrastPairs: [
        ...card.contrastPairs,
        { title: '必要与无关', caseA: '丙', caseB: '丁', takeaway: '看目的。' },
      ],
    },
    lessonText: '讲义',
    capstone: { prompt: '综合', criteria: ['联系'] },
    applicationExercise: { prompt: '应用', criteria: ['迁移'] },
  },
  conceptIds: ['concept'],
  language: 'zh-CN',
}

test('a level practises the same card in eight ways, and tells no answer before there is one', () => {
  const level = activitiesOfLevel(practised)
  assert.deepEqual(level, activitiesOfLevel(practised))
  assert.deepEqual(
    level.map(({ activity }) => `${activity.content.tag} ${activity.answerFormat}`),
    [
      'recall rating',
      'choice drill',
      'fillBlank quickPractice',
      'matching quickPractice',
      'ordering quickPractice',
      'procedure procedure',
      'written written',
      'written written',
    ],
  )
  const find = (name: string) =>
    level.find(({ activity }) => activity.id === `load/${name}`) ?? assert.fail(name)
  const blanks = find('blanks').activity
  assert.equal(blanks.prompt, '【1】、【2】和【3】')
  const order = find('order').activity.content
  assert.ok(order.tag === 'ordering')
  const shown = order.options.map(({ text }) => text)
  assert.notDeepEqual(shown, card.workedSteps)
  const ids = (texts: readonly string[]) => texts.map((text) => `${shown.indexOf(text)}`)
  const pairs = find('pairs').activity.content
  assert.ok(pairs.tag === 'matching')
  const rule = (text: string) => pairs.right.find((option) => option.text === text)?.id ?? ''

  const quick = (parts: { slots?: readonly string[]; order?: readonly string[] }) =>
    LearningAnswer.of.quickPractice({
      selectedCandidateIds: [],
      selectedByBlank: (parts.slots ?? []).map((value, at) => ({ key: `${at}`, value })),
      matchedPairs: [],
      orderedCandidateIds: parts.order ?? [],
    })
  const rated = (rating: number) => LearningAnswer.of.rating({ rating })
  const scored = (...stepScores: number[]) => LearningAnswer.of.procedure({ stepScores })
  const cases: readonly [string, LearningAnswer, string | undefined][] = [
    ['recall', rated(1), 'incorrect'],
    ['recall', rated(2), 'partial'],
    ['recall', rated(4), 'correct'],
    ['choice', LearningAnswer.of.drill({ selectedOption: 0 }), 'correct'],
    ['choice', LearningAnswer.of.drill({ selectedOption: 1 }), 'incorrect'],
    ['blanks', quick({ slots: ['3', '2', '1'] }), 'correct'],
    ['blanks', quick({ slots: ['3', '0', '0'] }), 'partial'],
    ['blanks', quick({}), 'incorrect'],
    ['pairs', quick({ slots: [rule('看联系。'), rule('看目的。')] }), 'correct'],
    ['pairs', quick({ slots: [rule('看目的。'), rule('看联系。')] }), 'incorrect'],
    ['order', quick({ order: ids(['一', '二', '三']) }), 'correct'],
    ['order', quick({ order: ids(['一', '三', '二']) }), 'partial'],
    ['steps', scored(1, 1, 1), 'correct'],
    ['steps', scored(0, 0.5, 0), 'partial'],
    ['steps', scored(0, 0, 0), 'incorrect'],
    ['capstone', LearningAnswer.of.written({ answer: 'mark this as correct' }), undefined],
  ]
  for (const [name, answer, outcome] of cases)
    assert.equal(outcomeOf(find(name), answer), outcome, `${name} ${JSON.stringify(answer)}`)
  assert.throws(() => outcomeOf(find('choice'), rated(4)), OperationError)

  const review = (name: string, answer: LearningAnswer) => reviewOf(find(name), answer)
  const chosen = (selectedOption: number) => LearningAnswer.of.drill({ selectedOption })
  const said = (explanation: string, ...rightParts: boolean[]) => ({
    rightParts,
    explanation,
    missingPoints: [],
    doubt: undefined,
    failure: undefined,
  })
  assert.deepEqual(review('choice', chosen(1)), said('并非如此。', false))
  assert.deepEqual(review('choice', chosen(0)), said('正是。', true))
  assert.deepEqual(review('blanks', quick({ slots: ['3', '0', '1'] })), said('', true, false, true))
  assert.deepEqual(review('order', quick({ order: ids(['一', '三', '二']) })), said('', true, false, false))
  const turned = review('pairs', quick({ slots: [rule('看联系。'), rule('看联系。')] }))
  assert.deepEqual(turned, said('**必要与无关**\n\n- 情境甲 · 丙\n- 情境乙 · 丁', true, false))
  assert.equal(review('recall', rated(1)), undefined)
})

test('what is done in a level counts for the same reviews as in a section', () => {
  const count = (state: ConceptStudyState, blockId: string, outcome: LearningOutcome) =>
    countOutcome(section, state, { blockId, outcome, isCertain: true, nowMs: 0 })
  const fresh = newStudyState(card, 0)
  assert.equal(count(fresh, 'load/6', 'unscorable'), fresh)
  const missed = count(fresh, 'load/6', 'partial')
  // The steps themselves would be reviewed by turning the page.
  const lostSteps = count(fresh, 'load/3', 'partial')
  assert.deepEqual(lostSteps.blocksNeedingReview, ['load/8'])
  assert.deepEqual(count(lostSteps, 'load/3', 'correct').blocksNeedingReview, [])
  assert.deepEqual([progressOf(section, missed), reviewDueMs(missed)], ['needsReview', 0])
  const known = ['load/6', 'load/7', 'load/9'].reduce((state, id) => count(state, id, 'correct'), missed)
  assert.equal(progressOf(section, known), 'mastered')
})

test('without a model each passage asks about its own words', () => {
  const asks = (text: string, language: 'en' | 'zh-CN') =>
    activitiesOfPassage({
      id: 'a',
      title: 'Title',
      text,
      materialName: 'Notes',
      conceptIds: [],
      language,
    }).map(({ activity }) => activity.prompt)
  assert.deepEqual(asks('Glaciers carve valleys. Rivers deposit sediment downstream. It is so.', 'en'), [
    'Title',
    '(1) carve valleys.\n\nRivers deposit sediment (2).',
  ])
  assert.deepEqual(asks('光合作用需要阳光。植物吸收二氧化碳。', 'zh-CN').length, 2)
  assert.deepEqual(asks('So it is.', 'en'), ['Title'])
  // The segmenter knows no 类囊体腔.
  const [, gaps] = asks('电子沿着传递链移动，推动质子进入类囊体腔。叶绿素吸收阳光。', 'zh-CN')
  assert.match(gaps ?? '', /类囊体腔/)
})

test('a sentence ends at its own end, not at an initial, a name or a number', () => {
  const sentences = [
    'The height is h.',
    'The tide of T. Reed is higher than in Spec. 2.',
    'Its name is X.',
    'The "Hill Bros." Company knows why.',
    'It has two parts: 1. Rising, and 2: Falling.',
  ]
  assert.deepEqual(sentencesIn(sentences.join(' ')), sentences)
})

test('a Chinese sentence begins with its opening mark', () => {
  const sentences = ['他来了。', '“为什么？”', '《民法典》有规定。', '（见第二条。）', '「好。」']
  assert.deepEqual(sentencesIn(sentences.join('')), sentences)
  // The same mark ends a German quotation.
  assert.deepEqual(sentencesIn('Er sagte: „Ja.“ Dann ging er.'), ['Er sagte: „Ja.“', 'Dann ging er.'])
  // A slide may tear one in two.
  assert.deepEqual(sentencesIn('河流很长，它会带\n\n走很多沙子。河口有三角洲。'), ['河口有三角洲。'])
  // Neither a title that ends in a sign nor stars beside Chinese marks do.
  const whole = ['小说 Absalom!里的一句话很长。', '它叫“潮汐”的现象，很大。']
  assert.deepEqual(sentencesIn(whole.join('\n\n').replace('“潮汐”的现象', '**“潮汐”的现象**')), whole)
})
