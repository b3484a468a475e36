import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { LearningError } from '../../protocol/errors.ts'
import { ConceptCard } from '../../protocol/learning/concept_card.ts'
import * as calls from '../../protocol/learning/notebooks.ts'
import { getSectionSources, saveCardSession } from '../../protocol/learning/service.ts'
import { OperationError } from '../../protocol/wire/wire.ts'
import { type ScriptedReply, startAiServer } from '../../tests/ai_server.ts'
import { answerLearning, firstWords } from '../../tests/learning_model.ts'
import { until } from '../ai/runner/test_chat.ts'
import { contentOf, unitRow } from './store/paths.ts'
import { bookText, testNotebook } from './test_notebook.ts'

const protocols = [
  'openAiResponses',
  'openAiCompatible',
  'anthropicMessages',
  'geminiGenerateContent',
] as const

test('all material reaches the model over each protocol, and every concept knows its passages', async (t) => {
  const server = await startAiServer(t)
  for (const protocol of protocols) {
    const notebook = await testNotebook(t)
    await notebook.setModel(server, protocol)
    answerLearning(server)
    await notebook.addText('Book', bookText(5, 4), 'https://book.test/')
    const task = await notebook.makePath()
    assert.deepEqual([task.status, task.progress, task.failure], ['completed', 100, undefined], protocol)
    const { path, isPathCurrent } = await notebook.flow()
    const units = path?.units ?? []
    const concepts = units.flatMap((unit) => unit.concepts.filter(({ newInLevel }) => newInLevel))
    const facts = Array.from({ length: 20 }, (_, at) =>
      firstWords(`Fact ${Math.floor(at / 4) + 1}.${(at % 4) + 1} says something of its own.`),
    )
    assert.deepEqual([concepts.map(({ title }) => title), isPathCurrent], [facts, true], protocol)
    assert.deepEqual(units[1]?.title, `About ${facts[3]}`)
    assert.deepEqual(
      units[1]?.concepts.map(({ title, newInLevel }) => [title, newInLevel]),
      [
        [facts[3], true],
        [facts[2], false],
      ],
    )
    const section = { ...notebook.of, sectionId: units[1]?.id ?? '' }
    const { sources } = await notebook.call(getSectionSources, section)
    assert.deepEqual(
      sources.map(({ label, excerpts }) => [label, firstWords(excerpts.join(' '))]),
      [['Chapter 1 · Book', facts[3]]],
    )
  }
})

test('a run that a crash has cut off goes on, and no answered question is asked again', async (t) => {
  const server = await startAiServer(t)
  const first = await testNotebook(t)
  await first.setModel(server)
  let isCut = true
  const questions = answerLearning(server, async ({ form }) => {
    // The first two pieces are answered; the others would take for ever.
    if (isCut && form === 'noteConcepts' && questions.length > 2) return new Promise(() => {})
    return undefined
  })
  await first.addText('Book', bookText(20, 10), 'https://book.test/')
  const task = await first.call(calls.startCompilation, first.of)
  const mapped = async () => (await first.call(calls.getTask, { ...first.of, taskId: task.id })).items[2]
  while ((await mapped())?.completedCount !== 2) await new Promise((resolve) => setTimeout(resolve, 5))
  const answered = questions.slice(0, 2).map(({ asked }) => passageNumbers(asked))
  first.core.close()

  isCut = false
  const before = questions.length
  const second = await testNotebook(t, first.folder)
  await second.core.learning.begin()
  assert.equal((await second.ended(task)).status, 'completed')
  const later = questions.slice(before).map(({ asked }) => passageNumbers(asked))
  assert.equal(answered.filter((numbers) => later.includes(numbers)).length, 0)
  const { path } = await second.flow()
  const concepts = path?.units.flatMap((unit) => unit.concepts.filter(({ newInLevel }) => newInLevel))
  assert.equal(concepts?.length, 200)
})

const passageNumbers = (asked: string) => asked.match(/^\[\d+\]/gm)?.join() ?? ''

test('nonsense is sent back once, then the run says why it failed, and another try goes on from there', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  const nonsense = { toolCall: { name: 'nameLevels', input: { titles: [] } } }
  let isFoolish = true
  let meanwhile: (() => Promise<void>) | undefined
  const questions = answerLearning(server, async ({ form }) => {
    if (form !== 'nameLevels' || !isFoolish) return undefined
    await meanwhile?.()
    return nonsense
  })
  await notebook.addText('Book', bookText(2), 'https://book.test/')
  const failed = await notebook.makePath()
  assert.deepEqual(
    [failed.status, failed.failure?.code, failed.failure?.message, failed.items.at(-1)?.status],
    ['failed', 'modelInvalidResponse', '', 'failed'],
  )
  assert.deepEqual(
    questions.map(({ form }) => form),
    ['noteConcepts', 'connectConcepts', 'nameLevels', 'nameLevels'],
  )
  assert.match(questions.at(-1)?.asked ?? '', /level 1 has no title/)
  server.failures.push(401)
  const refused = await notebook.makePath()
  assert.deepEqual([refused.id, refused.failure?.code], [failed.id, 'modelAuthentication'])
  server.replies.push({ text: ['I'], breaksOff: true })
  assert.deepEqual((await notebook.makePath()).failure, { code: 'modelInterrupted', message: '' })
  isFoolish = false
  assert.equal((await notebook.makePath()).status, 'completed')
  assert.equal(questions.length, 5)

  await notebook.addText('Another book', bookText(1), 'https://another.test/')
  server.failures.push(401)
  await notebook.makePath()
  assert.equal((await notebook.flow()).task?.status, 'failed')
  await notebook.addText('Notes', 'Something else.')
  assert.equal((await notebook.flow()).task, undefined)

  isFoolish = true
  meanwhile = async () => {
    meanwhile = undefined
    await notebook.addText('Late notes', 'One more thing.')
  }
  await notebook.makePath()
  assert.equal((await notebook.flow()).task?.status, 'failed')
})

test('one concept without a source, a level without a title or a piece that is too long costs nobody the path', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  const concept = (title: string, passage: number) => ({ title, summary: title, passages: [passage] })
  const questions = answerLearning(server, ({ form, asked }) => {
    if (form === 'nameLevels')
      return { toolCall: { name: form, input: { titles: [{ level: 2, title: 'Named' }] } } }
    if (form !== 'noteConcepts') return undefined
    const numbers = [...asked.matchAll(/^\[(\d+)\]/gm)].map(([, number]) => Number(number))
    const concepts = [concept('Ghost', 999), ...numbers.map((number) => concept(`Concept ${number}`, number))]
    return { toolCall: { name: form, input: { concepts } } }
  })
  await notebook.addText('Book', bookText(2), 'https://book.test/')
  server.failures.push({ status: 400, message: 'prompt is too long' })
  assert.equal((await notebook.makePath()).status, 'completed')
  assert.deepEqual(await notebook.levels(), ['Concept 1', 'Named'])
  assert.equal(questions.filter(({ form }) => form === 'noteConcepts').length, 2)
})

test('a model that finds nothing to learn leaves the levels alone, and is asked again', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  let findsNothing = false
  answerLearning(server, ({ form }) =>
    findsNothing ? { toolCall: { name: form, input: { concepts: [] } } } : undefined,
  )
  await notebook.addText('Book', bookText(1), 'https://book.test/')
  await notebook.makePath()
  const levels = await notebook.levels()
  findsNothing = true
  assert.equal((await notebook.remakePath()).failure?.code, 'completion')
  assert.deepEqual(await notebook.levels(), levels)
  findsNothing = false
  assert.equal((await notebook.makePath()).status, 'completed')
})

test('without a provider headings make the levels; with one the path can be made anew', async (t) => {
  const notebook = await testNotebook(t)
  await notebook.addText('Book', bookText(1, 2), 'https://book.test/')
  await notebook.addText('Pasted', 'One thing.\n\nAnother thing.')
  assert.equal((await notebook.makePath()).status, 'completed')
  assert.deepEqual(await notebook.levels(), ['Chapter 1', 'Pasted · part 1', 'Pasted · part 2'])
  const { path, hasModel } = await notebook.flow()
  assert.deepEqual([path?.isMadeWithoutAi, hasModel], [true, false])
  const unit = { ...notebook.of, runId: path?.compilationId ?? '', unitId: path?.units[2]?.id ?? '' }
  await notebook.ended(await notebook.call(calls.generateUnit, unit))
  const { content } = await notebook.call(calls.getUnitGeneration, unit)
  assert.equal(content?.lessonText, 'Another thing.')
  const stored = contentOf(unitRow(notebook.core.db(), unit.notebookId, unit.unitId))
  assert.equal(ConceptCard.parse(stored?.card).title, 'Pasted · 3 · Pasted · part 2')

  const server = await startAiServer(t)
  await notebook.setModel(server)
  answerLearning(server)
  assert.equal((await notebook.remakePath()).status, 'completed')
  const remade = await notebook.flow()
  assert.deepEqual([remade.path?.isMadeWithoutAi, remade.hasModel], [false, true])
  assert.notEqual(remade.path?.compilationId, path?.compilationId)
})

test('new material adds levels, and removed material takes only its own', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  const questions = answerLearning(server)
  await notebook.addText('One', bookText(1), 'https://one.test/')
  await notebook.makePath()
  const { path: first } = await notebook.flow()

  await notebook.addText('Two', '# Other\n\nSomething else is true.', 'https://two.test/')
  const between = await notebook.flow()
  assert.deepEqual([between.isPathCurrent, between.path], [false, first])
  const asked = questions.length
  await notebook.makePath()
  assert.doesNotMatch(questions.slice(asked).find(({ form }) => form === 'noteConcepts')?.asked ?? '', /Fact/)
  const { path: second } = await notebook.flow()
  assert.deepEqual(second?.units[0], first?.units[0])
  assert.equal(second?.compilationId, first?.compilationId)
  assert.equal(second?.units.length, 2)

  await notebook.addText('One', '# Chapter 1\n\nIt was otherwise.', 'https://one.test/', true)
  await notebook.makePath()
  const { path: corrected } = await notebook.flow()
  assert.equal(corrected?.units[1]?.id, second?.units[1]?.id)
  assert.deepEqual(
    corrected?.units[0]?.concepts.map(({ newInLevel }) => newInLevel),
    [true],
    'it builds on nothing that comes later',
  )

  await notebook.call(calls.deleteMaterial, { ...notebook.of, name: 'One' })
  const left = await notebook.flow()
  assert.deepEqual(
    [left.isPathCurrent, left.path?.units.map(({ id }) => id)],
    [false, [second?.units[1]?.id]],
  )
  const before = questions.length
  await notebook.makePath()
  assert.deepEqual([(await notebook.flow()).isPathCurrent, questions.length], [true, before])
})

test('a page that has changed is updated when asked for, and what still says the same keeps its levels', async (t) => {
  const notebook = await testNotebook(t)
  const page = (price: string, ...more: string[]) =>
    ['# Opening', 'It opens at nine.', '# Prices', `A ticket costs ${price}.`, ...more].join('\n\n')
  const add = (text: string, isUpdate?: boolean) =>
    notebook.addText('Zoo', text, 'https://zoo.test/', isUpdate)
  const conflict = (field0: string) => (error: OperationError) => {
    assert.deepEqual(error.value, LearningError.of.conflict({ field0 }))
    return true
  }
  await add(page('two euros'))
  await notebook.addText('Way', '# Way\n\nA bus goes there.')
  await notebook.makePath()
  const { path: before } = await notebook.flow()
  await assert.rejects(add(page('two euros')), conflict(''))
  await assert.rejects(add(page('three euros')), conflict(calls.pageHasChanged))
  assert.deepEqual((await notebook.flow()).path, before)

  const materials = await add(page('three euros', '# Animals', 'There are lions.'), true)
  assert.deepEqual(
    materials.map(({ name }) => name),
    ['Zoo', 'Way'],
  )
  await notebook.makePath()
  const { path: after, isPathCurrent } = await notebook.flow()
  assert.deepEqual(
    [after?.units.map(({ title }) => title), isPathCurrent],
    [['Opening', 'Prices', 'Animals', 'Way'], true],
  )
  assert.equal(after?.units[0]?.id, before?.units[0]?.id)
  const changed = { ...notebook.of, runId: after?.compilationId ?? '', unitId: after?.units[1]?.id ?? '' }
  await notebook.ended(await notebook.call(calls.generateUnit, changed))
  const { content } = await notebook.call(calls.getUnitGeneration, changed)
  assert.equal(content?.lessonText, 'A ticket costs three euros.')
  await assert.rejects(
    notebook.addText(
      'Zoo',
      page('three euros', '# Animals', 'There are lions.'),
      'https://zoo.test/#animals',
    ),
    conflict(''),
    'a place in the page is no other page',
  )
  const routes = await notebook.addText('Zoo', page('nothing'), 'https://zoo.test/#/prices')
  assert.equal(routes.length, 3)
})

test('a level begins anew when any of the passages that it rests on has changed', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  // All that it is sent at once belongs together.
  answerLearning(server, ({ form, asked }) => {
    if (form !== 'noteConcepts') return undefined
    const passages = [...asked.matchAll(/^\[(\d+)\]/gm)].map(([, number]) => Number(number))
    return { toolCall: { name: form, input: { concepts: [{ title: 'All', summary: 'Of all', passages }] } } }
  })
  const add = (kilograms: string, isUpdate?: boolean) => {
    const page = `# Summer\n\nBees gather honey.\n\n# Winter\n\nThey eat ${kilograms} kilograms.`
    return notebook.addText('Bees', page, 'https://bees.test/', isUpdate)
  }
  const lessons = async () => {
    await notebook.makePath()
    const { path } = await notebook.flow()
    const texts: string[] = []
    for (const { id: unitId } of path?.units ?? []) {
      const level = { ...notebook.of, runId: '', unitId }
      await notebook.ended(await notebook.call(calls.generateUnit, level))
      const { content } = await notebook.call(calls.getUnitGeneration, level)
      texts.push((content?.lessonText ?? '').split('\n\n').slice(1).join(' '))
    }
    return texts
  }
  await notebook.addText('Ice', '# Ice\n\nIce floats.', 'https://ice.test/')
  await add('twenty')
  assert.deepEqual(await lessons(), ['Ice floats. Bees gather honey. They eat twenty kilograms.'])
  for (const kilograms of ['ten', 'five']) {
    await add(kilograms, true)
    const changed = `Bees gather honey. They eat ${kilograms} kilograms.`
    assert.deepEqual(await lessons(), ['Ice floats.', changed])
  }
})

test('a level is made once, whoever asks, and stays', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  const questions = answerLearning(server)
  await notebook.addText('Book', bookText(1), 'https://book.test/')
  await notebook.makePath()
  const { path } = await notebook.flow()
  const unit = { ...notebook.of, runId: path?.compilationId ?? '', unitId: path?.units[0]?.id ?? '' }
  const asked = questions.length
  const [one, other] = await Promise.all([
    notebook.call(calls.generateUnit, unit),
    notebook.call(calls.generateUnit, unit),
  ])
  assert.equal(one.id, other.id)
  assert.equal((await notebook.ended(one)).status, 'completed')
  assert.equal(questions.length, asked + 3)
  const { content } = await notebook.call(calls.getUnitGeneration, unit)
  assert.match(content?.lessonText ?? '', /Fact 1\.1/)
  const { card, capstone } = contentOf(unitRow(notebook.core.db(), unit.notebookId, unit.unitId)) ?? {}
  assert.deepEqual(
    [card?.cloze.template, card?.cloze.answers, card?.cloze.slotHints, capstone?.prompt],
    ['The {{0}} one {{1}}.', ['first', 'holds'], ['which?', ''], 'Bring it together.'],
  )
  assert.deepEqual(
    card?.tagGroups.map(({ title }) => title),
    path?.units[0]?.concepts.map(({ title }) => title),
  )
})

test('a level that the model fails at says why on the path, and the next try asks only what is missing', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  let instead: ScriptedReply | undefined
  const questions = answerLearning(server, ({ form }) => (form === 'writeTasks' ? instead : undefined))
  await notebook.addText('Book', bookText(1), 'https://book.test/')
  await notebook.makePath()
  const { path } = await notebook.flow()
  const unit = { ...notebook.of, runId: path?.compilationId ?? '', unitId: path?.units[0]?.id ?? '' }
  const before = questions.length
  const makeLevel = async () => notebook.ended(await notebook.call(calls.generateUnit, unit))
  for (const [reply, code] of [
    [{ toolCall: { name: 'writeTasks', input: { capstone: 'nonsense' } } }, 'modelInvalidResponse'],
    [{ text: ['I would rather not.'] }, 'modelInvalidResponse'],
    [{ text: ['Well'], breaksOff: true }, 'modelInterrupted'],
  ] as const) {
    instead = reply
    const failed = await makeLevel()
    assert.deepEqual([failed.status, failed.failure?.code], ['failed', code])
    const [level] = (await notebook.flow()).path?.units ?? []
    assert.deepEqual([level?.hasContent, level?.task], [false, failed])
  }
  instead = undefined
  assert.equal((await makeLevel()).status, 'completed')
  const asked = Map.groupBy(questions.slice(before), ({ form }) => form)
  assert.deepEqual([asked.get('writeLesson')?.length, asked.get('writePractice')?.length], [1, 1])
  const [level] = (await notebook.flow()).path?.units ?? []
  assert.deepEqual([level?.hasContent, level?.task], [true, undefined])
})

test('good files come in, broken ones get their reason, and two of one name stay two', async (t) => {
  const notebook = await testNotebook(t)
  const folders = [mkdtempSync(join(tmpdir(), 'one-')), mkdtempSync(join(tmpdir(), 'two-'))]
  const paths = folders.map((folder) => join(folder, '讲义.txt'))
  for (const path of paths) writeFileSync(path, `From ${path}`)
  writeFileSync(join(folders[0] ?? '', 'b.docx'), 'not zipped')
  const { materials, refused } = await notebook.addFiles(...paths, join(folders[0] ?? '', 'b.docx'))
  assert.deepEqual(
    [materials.map(({ name }) => name), refused],
    [
      ['讲义.txt', '讲义 (2).txt'],
      [{ name: 'b.docx', reason: LearningError.of.unreadableSourceFile({ field0: '' }) }],
    ],
  )
  const again = await notebook.addFiles(paths[1] ?? '')
  const isThere = LearningError.of.conflict({ field0: '' })
  assert.deepEqual([again.materials, again.refused], [materials, [{ name: '讲义.txt', reason: isThere }]])
  assert.equal(readdirSync(join(notebook.folder, 'learning_materials')).length, 2)
  await assert.rejects(notebook.addText('Empty', ' \n'), (error: OperationError) => {
    return (error.value as LearningError).tag === 'emptySourceText'
  })
})

test('of a deleted notebook no file holds a sentence', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  answerLearning(server)
  const path = join(mkdtempSync(join(tmpdir(), 'secret-')), 'secret.txt')
  const secret = 'Nobody else may ever read this sentence.'
  writeFileSync(path, secret)
  await notebook.addFiles(path)
  await notebook.makePath()
  const unitId = (await notebook.flow()).path?.units[0]?.id ?? ''
  await notebook.ended(await notebook.call(calls.generateUnit, { ...notebook.of, runId: '', unitId }))
  await notebook.call(saveCardSession, {
    ...notebook.of,
    sectionId: unitId,
    card: {
      blockId: 'any',
      draft: secret,
      confidence: undefined,
      activeMs: 0,
      backgroundMs: 0,
      telemetry: [],
      submission: undefined,
    },
  })
  const filesWithSecret = () =>
    readdirSync(notebook.folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => readFileSync(join(parentPath, name)))
      .filter((content) => content.includes('Nobody else may')).length
  assert.notEqual(filesWithSecret(), 0)
  await notebook.call(calls.deleteNotebook, notebook.of)
  assert.equal(filesWithSecret(), 0)
  assert.deepEqual(await notebook.call(calls.listNotebooks, notebook.of), [])
})

test('switching AI off stops a run, which can be taken up again', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  let waits = true
  const questions = answerLearning(server, async () => (waits ? new Promise(() => {}) : undefined))
  await notebook.addText('Book', bookText(1), 'https://book.test/')
  const task = await notebook.call(calls.startCompilation, notebook.of)
  await until(() => questions.length === 1)
  const switchFile = join(notebook.folder, 'browser-ai-enabled.txt')
  writeFileSync(switchFile, 'false')
  assert.equal((await notebook.ended(task)).status, 'cancelled')
  await assert.rejects(notebook.makePath(), OperationError)
  writeFileSync(switchFile, 'true')
  waits = false
  const again = await notebook.makePath()
  assert.deepEqual([again.id, again.status], [task.id, 'completed'])
})

test('levels whose titles are too much for the model at once get them in halves', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  let isRefused = false
  const questions = answerLearning(server, ({ form }) => {
    if (form === 'connectConcepts' && !isRefused) server.failures.push(413)
    isRefused ||= form === 'connectConcepts'
    return undefined
  })
  await notebook.addText('Book', bookText(2), 'https://book.test/')
  assert.equal((await notebook.makePath()).status, 'completed')
  assert.equal(questions.filter(({ form }) => form === 'nameLevels').length, 2)
  assert.deepEqual(
    (await notebook.levels()).map((title) => title.slice(0, 14)),
    ['About Fact 1.1', 'About Fact 2.1'],
  )
})

test('what fits of a list is enough, and a level that is too long for the model is made of less', async (t) => {
  const server = await startAiServer(t)
  const notebook = await testNotebook(t)
  await notebook.setModel(server)
  const questions = answerLearning(server, ({ form }) => {
    const concepts = [
      { title: 'Both facts', summary: 'They hold.', passages: [1, 2] },
      { title: ' ', summary: 'It has no title.', passages: [1] },
      { title: 'Nowhere', passages: 'none' },
    ]
    return form === 'noteConcepts' ? { toolCall: { name: form, input: { concepts } } } : undefined
  })
  await notebook.addText('Book', bookText(2), 'https://book.test/')
  assert.equal((await notebook.makePath()).status, 'completed')
  const { path } = await notebook.flow()
  assert.deepEqual(
    path?.units.map(({ concepts }) => concepts.map(({ title }) => title)),
    [['Both facts']],
  )
  const unit = { ...notebook.of, runId: path?.compilationId ?? '', unitId: path?.units[0]?.id ?? '' }
  const before = questions.length
  server.failures.push(413)
  assert.equal((await notebook.ended(await notebook.call(calls.generateUnit, unit))).status, 'completed')
  assert.deepEqual(
    questions
      .slice(before)
      .map(({ asked }) => passageNumbers(asked))
      .sort(),
    ['[1]', '[1],[2]', '[1],[2]'],
  )
})
