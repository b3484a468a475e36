import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ConversationTarget } from '../../../protocol/agent_threads.ts'
import type { WritableDb } from '../../runtime/database.ts'
import { MemoryCloud } from '../../sync/memory_cloud.ts'
import { nextMoment, syncAll, TestDevice } from '../../sync/test_device.ts'
import { createThread, renameThread } from './catalog.ts'
import { message } from './heard_thread.ts'
import { beginAgain, beginRun, editQuestion, endRun, nextPosition, nextQuestionPosition } from './runs.ts'

const global = ConversationTarget.of.global()

function twoDevices() {
  const cloud = new MemoryCloud()
  return { cloud, one: new TestDevice(cloud), two: new TestDevice(cloud) }
}

const newChat = ({ db }: TestDevice, target: ConversationTarget = global) =>
  createThread(db, { target, title: 'New chat', agentId: 'assistant' })

function put(
  db: WritableDb,
  thread: number,
  id: string,
  runId: string,
  position: number,
  view: object,
): void {
  db.run(
    `INSERT INTO agent_item (id, thread_number, run_id, position, revision, view, tool_output)
      VALUES (?, ?, ?, ?, 1, ?, NULL)`,
    id,
    thread,
    runId,
    position,
    JSON.stringify(view),
  )
}

/** Asks, and leaves the answer open. */
function ask({ db }: TestDevice, thread: number, name: string, image?: Uint8Array): void {
  const position = nextQuestionPosition(db, thread)
  beginRun({ db, thread, revision: 1 }, `run ${name}`, `${name}?`)
  const images = image ? [{ id: `${name} image` }] : []
  put(db, thread, `${name}?`, `run ${name}`, position, { ...message('user', `${name}?`), images })
  if (image)
    db.run(
      'INSERT INTO agent_image (id, item_id, media_type, bytes) VALUES (?, ?, ?, ?)',
      `${name} image`,
      `${name}?`,
      'image/png',
      image,
    )
}

function answer({ db }: TestDevice, thread: number, name: string): void {
  const runId = `run ${name}`
  put(db, thread, `${name}!`, runId, nextPosition(db, runId), message('assistant', `${name}!`))
  endRun({ db, thread, revision: 2 }, runId, { status: 'completed', stopReason: 'endTurn' })
}

function askAgain(device: TestDevice, id: string, question: string, name: string): void {
  const thread = numberOf(device, id)
  beginAgain({ db: device.db, thread, revision: 3 }, `run ${name}`, question)
  answer(device, thread, name)
}

const edit = (device: TestDevice, id: string, question: string, content: string) =>
  editQuestion({ db: device.db, thread: numberOf(device, id), revision: 4 }, question, content)
const removeQuestion = ({ db }: TestDevice, question: string) =>
  db.run('DELETE FROM agent_item WHERE id = ?', question)
const removeChat = ({ db }: TestDevice, id: string) =>
  db.run('UPDATE agent_thread SET is_listed = 0 WHERE id = ?', id)

/** The conversations of a list, with what they say. */
const read = ({ db }: TestDevice) =>
  db
    .all<{ title: string; words: string | null }>(
      `SELECT title, (SELECT group_concat(view ->> 'content', ' ' ORDER BY position) FROM agent_item
          WHERE thread_number = number) AS words
        FROM agent_thread WHERE is_listed = 1 ORDER BY created_at_ms`,
    )
    .map(({ title, words }) => `${title}: ${words ?? ''}`)

const numberOf = ({ db }: TestDevice, id: string) =>
  db.get<{ number: number }>('SELECT number FROM agent_thread WHERE id = ?', id)?.number ?? 0

test('what is said to its end reaches the others; an empty, a private and a notebook’s conversation stay', async () => {
  const { cloud, one, two } = twoDevices()
  const chat = newChat(one)
  newChat(one)
  for (const target of [
    ConversationTarget.of.privateWindows(),
    ConversationTarget.of.notebook({ notebookId: 'n' }),
  ]) {
    const { number } = newChat(one, target)
    ask(one, number, target.tag)
    answer(one, number, target.tag)
  }
  ask(one, chat.number, 'a')
  answer(one, chat.number, 'a')
  ask(one, chat.number, 'b')
  await syncAll([one, two])
  assert.deepEqual(read(two), ['New chat: a? a!'])
  answer(one, chat.number, 'b')
  renameThread(two.db, numberOf(two, chat.id), 'Letters')
  await syncAll([one, two])
  assert.deepEqual(read(two), ['Letters: a? a! b? b!'])
  const texts = [...cloud.logs.values()].flatMap(({ frames }) => frames.map(({ content }) => content))
  assert.doesNotMatch(Buffer.concat(texts).toString(), /privateWindows|notebook/)
})

test('a question and its whole conversation are removed apart: no device stumbles over what is left', async () => {
  const { cloud, one, two } = twoDevices()
  const three = new TestDevice(cloud)
  const { id, number } = newChat(one)
  ask(one, number, 'a')
  answer(one, number, 'a')
  await syncAll([one, two, three])
  removeChat(one, id)
  removeQuestion(two, 'a?')
  await syncAll([two, one, three])
  await syncAll([two, one, three])
  assert.deepEqual([one, two, three].map(read), [[], [], []])
})

test('two devices go on with one conversation, one asks again and removes a question: both read the same', async () => {
  const { one, two } = twoDevices()
  const { id, number } = newChat(one)
  for (const name of ['a', 'b']) {
    ask(one, number, name, Uint8Array.of(1, 2, 3))
    answer(one, number, name)
  }
  await syncAll([one, two])
  ask(two, numberOf(two, id), 'c')
  answer(two, numberOf(two, id), 'c')
  askAgain(one, id, 'a?', 'again')
  removeQuestion(one, 'b?')
  await syncAll([one, two])
  assert.deepEqual(read(one), ['New chat: a? again! b! c? c!'])
  assert.deepEqual(read(two), read(one))
  const images = ({ db }: TestDevice) =>
    db.all<{ id: string }>('SELECT id FROM agent_image').map((image) => image.id)
  assert.deepEqual([images(one), images(two)], [['a image'], ['a image']])
})

test('a deleted conversation goes everywhere and takes its images out of the cloud, unless somebody has gone on with it', async () => {
  const { cloud, one, two } = twoDevices()
  const { id, number } = newChat(one)
  ask(one, number, 'a', new Uint8Array(1000))
  answer(one, number, 'a')
  await syncAll([one, two])
  const frames = () => cloud.logs.get('ai_images')?.frames.length
  assert.equal(frames(), 1)
  removeChat(one, id)
  await syncAll([one, two])
  assert.deepEqual([read(two), frames()], [[], 0])

  const other = newChat(two)
  ask(two, other.number, 'b')
  answer(two, other.number, 'b')
  await syncAll([one, two])
  removeChat(one, other.id)
  await one.sync()
  await nextMoment()
  ask(two, other.number, 'c')
  two.db.run('UPDATE agent_thread SET updated_at_ms = updated_at_ms + 1 WHERE id = ?', other.id)
  answer(two, other.number, 'c')
  await syncAll([one, two])
  assert.deepEqual(read(one), ['New chat: b? b! c? c!'])
  assert.deepEqual(read(two), read(one))
})

test('a conversation that was removed while somebody had it open comes back whole with the next question', async () => {
  const { one, two } = twoDevices()
  const { id, number } = newChat(one)
  ask(one, number, 'a', new Uint8Array(1000))
  answer(one, number, 'a')
  await syncAll([one, two])
  removeChat(two, id)
  await syncAll([two, one])
  assert.deepEqual([read(one), read(two)], [[], []])
  ask(one, number, 'b')
  answer(one, number, 'b')
  await syncAll([one, two])
  assert.deepEqual(read(one), ['New chat: a? a! b? b!'])
  const later = new TestDevice(two.cloud)
  await later.sync()
  assert.deepEqual([read(two), read(later)], [read(one), read(one)])
  assert.equal(later.db.all('SELECT id FROM agent_image').length, 1)
})

test('a conversation in which something was asked before another device removed it, unseen there, comes back whole', async () => {
  for (const isToldFirst of [true, false]) {
    const { one, two } = twoDevices()
    const { id, number } = newChat(one)
    ask(one, number, 'a', new Uint8Array(1000))
    answer(one, number, 'a')
    await syncAll([one, two])
    renameThread(one.db, number, 'Letters')
    ask(one, number, 'b')
    answer(one, number, 'b')
    await nextMoment()
    const remove = () => removeChat(two, id)
    remove()
    await syncAll(isToldFirst ? [one, two] : [two, one])
    const later = new TestDevice(two.cloud)
    await syncAll([one, two, later])
    for (const device of [one, two, later]) {
      assert.deepEqual(read(device), ['Letters: a? a! b? b!'])
      assert.equal(device.db.all('SELECT id FROM agent_image').length, 1)
    }
    remove()
    await syncAll([one, two, later])
    assert.deepEqual([read(one), read(two), read(later)], [[], [], []])
  }
})

test('a question that was asked again is still the same for devices that haven’t heard of it', async () => {
  type Step = (one: TestDevice, two: TestDevice, id: string) => unknown
  const again: Step = (one, _, id) => askAgain(one, id, 'a?', 'again')
  const removeHere: Step = (one, _, id) => removeChat(one, id)
  const editHere: Step = (one, _, id) => edit(one, id, 'a?', 'b?')
  const againThere: Step = (_, two, id) => askAgain(two, id, 'a?', 'late')
  const editThere: Step = (_, two, id) => edit(two, id, 'a?', 'b?')
  const cases: [what: string, steps: Step[], left: string[]][] = [
    ['removed here at once', [again, removeHere], []],
    ['removed there', [again, (one) => one.sync(), (_, two, id) => removeChat(two, id)], []],
    ['the question deleted there', [again, (_, two) => removeQuestion(two, 'a?')], ['New chat: a!']],
    ['edited there', [again, editThere], ['New chat: b? a!']],
    ['removed here, then edited there', [again, removeHere, editThere], ['New chat: b? a!']],
    ['asked again there', [again, againThere], ['New chat: a? late!']],
    ['edited here, then asked again there', [editHere, againThere], ['New chat: b? late!']],
  ]
  for (const [what, steps, left] of cases) {
    const { one, two } = twoDevices()
    const { id, number } = newChat(one)
    ask(one, number, 'a')
    answer(one, number, 'a')
    await syncAll([one, two])
    for (const step of steps) {
      await step(one, two, id)
      await nextMoment()
    }
    await syncAll([one, two])
    assert.deepEqual([read(one), read(two)], [left, left], what)
  }
})

test('a question that one device deletes and another edits later keeps its image, whoever tells first', async () => {
  for (const isDeletedFirst of [true, false]) {
    const { cloud, one, two } = twoDevices()
    const { id, number } = newChat(one)
    ask(one, number, 'a', new Uint8Array(1000))
    answer(one, number, 'a')
    await syncAll([one, two])
    removeQuestion(one, 'a?')
    await nextMoment()
    edit(two, id, 'a?', 'b?')
    const later = new TestDevice(cloud)
    await syncAll(isDeletedFirst ? [one, two, later] : [two, one, later])
    for (const device of [one, two, later]) {
      assert.deepEqual(read(device), ['New chat: b? a!'])
      assert.equal(device.db.all('SELECT id FROM agent_image').length, 1)
    }
    assert.equal(cloud.logs.get('ai_images')?.frames.length, 1)
  }
})

test('while conversations stay on one device, so do its new images, and those of a deleted one stay with the others', async () => {
  const { cloud, one, two } = twoDevices()
  const { id, number } = newChat(one)
  ask(one, number, 'a', new Uint8Array(1000))
  answer(one, number, 'a')
  await syncAll([one, two])
  one.switchOff('ai_threads')
  removeChat(one, id)
  const other = newChat(one)
  ask(one, other.number, 'b', new Uint8Array(1000))
  answer(one, other.number, 'b')
  await one.sync()
  const later = new TestDevice(cloud)
  await later.sync()
  const images = ({ db }: TestDevice) =>
    db.all<{ id: string }>('SELECT id FROM agent_image').map((image) => image.id)
  assert.deepEqual([read(later), images(later)], [['New chat: a? a!'], ['a image']])
  assert.equal(cloud.logs.get('ai_images')?.frames.length, 1)

  one.switchOff()
  await syncAll([one, two])
  assert.deepEqual([read(two), images(two)], [['New chat: b? b!'], ['a image', 'b image']])
  assert.equal(cloud.logs.get('ai_images')?.frames.length, 1)
})

test('in a full cloud, the images of a deleted conversation make room for others', async () => {
  const { cloud, one } = twoDevices()
  const { id, number } = newChat(one)
  ask(one, number, 'a', new Uint8Array(60_000))
  answer(one, number, 'a')
  await one.sync()
  cloud.limitBytes = 100_000
  const other = newChat(one)
  ask(one, other.number, 'b', new Uint8Array(60_000))
  answer(one, other.number, 'b')
  await assert.rejects(one.sync(), /capacityExceeded/)
  removeChat(one, id)
  await one.sync()
  assert.equal(cloud.logs.get('ai_images')?.frames.length, 1)
})
