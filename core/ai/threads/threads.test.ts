import assert from 'node:assert/strict'
import { cpSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import * as calls from '../../../protocol/agent_threads.ts'
import type { Handle } from '../../../protocol/wire/wire.ts'
import { testCore } from '../../runtime/test_core.ts'
import { message, shown } from './heard_thread.ts'
import { readImageFile } from './image_files.ts'
import { beginAgain, beginRun, endRun, nextPosition, nextQuestionPosition, type RunEnd } from './runs.ts'
import { targetKey } from './thread_rows.ts'

const target = calls.ConversationTarget.of.global()

type TestCore = ReturnType<typeof testCore>

/** One question with its answer, as a run would store them. */
function addTurn({ core }: TestCore, thread: Handle, name: string, end?: RunEnd): void {
  const number = Number(thread.pointer)
  core.threads.contents.change(number, (revision) => {
    const step = { db: core.threadDb(number), thread: number, revision }
    const position = nextQuestionPosition(core.threadDb(number), number)
    beginRun(step, `run ${name}`, `${name}?`)
    const question = { id: `${name}?`, runId: `run ${name}`, position, view: message('user', `${name}?`) }
    core.threads.contents.put(number, revision, question)
    const answer = {
      ...question,
      id: `${name}!`,
      position: position + 1,
      view: message('assistant', `${name}!`),
    }
    core.threads.contents.put(number, revision, answer)
    if (end) endRun(step, `run ${name}`, end)
  })
}

const completed = { status: 'completed', stopReason: 'endTurn' } as const

test('a long thread begins with its end, and whoever comes back gets only what is new', async () => {
  const window = testCore()
  await window.open()
  const thread = await window.call(calls.createAgentThread, { target, title: 'New chat' })
  for (let turn = 1; turn <= 50; turn++) addTurn(window, thread, `${turn}`, completed)
  const first = window.listen(calls.followAgentThread, { thread, knownRevision: 0 })
  await first.started
  assert.deepEqual(
    shown(first.items),
    Array.from({ length: 20 }, (_, at) => [`${at + 31}?`, `${at + 31}!`]).flat(),
  )
  first.stop()
  const { changes } = first.items[0] as Extract<calls.AgentThreadNews, { tag: 'changes' }>
  const beforePosition = changes.entries[0]?.position ?? 0
  const earlier = await window.call(calls.readEarlierItems, { thread, beforePosition })
  assert.deepEqual([earlier.entries.length, earlier.hasEarlier, changes.hasEarlier], [40, true, true])

  addTurn(window, thread, 'later', completed)
  const again = window.listen(calls.followAgentThread, { thread, knownRevision: changes.revision })
  await again.started
  assert.deepEqual(shown(again.items), ['later?', 'later!'])
  await window.call(calls.deleteUserMessage, { thread, messageId: 'later?' })
  assert.deepEqual(shown(again.items), ['later!'])
  // What is gone has to go from a window too that was away meanwhile.
  const late = window.listen(calls.followAgentThread, { thread, knownRevision: changes.revision })
  await late.started
  assert.deepEqual(shown(late.items).slice(-3), ['50?', '50!', 'later!'])
  // Another device has said something, while somebody reads far above.
  window.core.threads.tellAnew()
  const read = [...earlier.entries, ...changes.entries].length
  for (const { items } of [again, late]) assert.equal(shown(items).length, read + 1)
  window.core.close()
})

test('a message that nobody can read costs that message, and not its chat', async () => {
  for (const nonsense of ['{x', '[1]', '{}']) {
    const first = testCore()
    await first.open()
    const thread = await first.call(calls.createAgentThread, { target, title: 'New chat' })
    for (const turn of ['one', 'two']) addTurn(first, thread, turn, completed)
    first.core.db().run("UPDATE agent_item SET view = ? WHERE id = 'one!'", nonsense)
    first.core.close()
    const next = testCore(first.folder)
    await next.open()
    const heard = next.listen(calls.followAgentThread, { thread, knownRevision: 0 })
    await heard.started
    assert.deepEqual(shown(heard.items), ['one?', 'two?', 'two!'], nonsense)
    next.core.close()
  }
})

test('an answer grows without a word missing or doubled, whenever somebody begins to listen', async () => {
  const window = testCore()
  await window.open()
  const thread = await window.call(calls.createAgentThread, { target, title: 'New chat' })
  addTurn(window, thread, 'Why')
  const number = Number(thread.pointer)
  const { contents } = window.core.threads
  const early = window.listen(calls.followAgentThread, { thread, knownRevision: 0 })
  await early.started
  const answer = message('assistant', 'Why!')
  contents.grow(number, 'Why!', answer, 'text', ' Because')
  const late = window.listen(calls.followAgentThread, { thread, knownRevision: 0 })
  await late.started
  contents.grow(number, 'Why!', answer, 'text', ' of that.')
  for (const { items } of [early, late]) assert.deepEqual(shown(items), ['Why?', 'Why! Because of that.'])

  // The browser ends in the middle, and starts again.
  contents.settle()
  window.core.close()
  await window.open()
  const next = window.listen(calls.followAgentThread, { thread, knownRevision: 0 })
  await next.started
  assert.deepEqual(shown(next.items), ['Why?', 'Why! Because of that.', 'lease'])
  const { entries } = await window.call(calls.getAgentThreadCatalog, { target })
  assert.equal(entries[0]?.activeExecutionId, undefined)
  window.core.close()
})

test('an old answer gives way only to one that has something to say', async () => {
  const window = testCore()
  await window.open()
  const thread = await window.call(calls.createAgentThread, { target, title: 'New chat' })
  addTurn(window, thread, 'one', completed)
  addTurn(window, thread, 'two', completed)
  const number = Number(thread.pointer)
  const { contents } = window.core.threads
  const heard = window.listen(calls.followAgentThread, { thread, knownRevision: 0 })
  await heard.started
  const failure = { code: 'modelRejected', message: 'no' } as const
  const retry = (runId: string, word: string) => {
    contents.change(number, (revision, removed) =>
      removed(beginAgain({ db: window.core.db(), thread: number, revision }, runId, 'one?')),
    )
    assert.deepEqual(shown(heard.items), ['one?', 'two?', 'two!'])
    contents.change(number, (revision, removed) => {
      const position = nextPosition(window.core.db(), runId)
      contents.put(number, revision, { id: runId, runId, position, view: message('assistant', word) })
      const end = { status: 'failed', failure } as const
      removed(endRun({ db: window.core.db(), thread: number, revision }, runId, end))
    })
  }
  retry('silent', '')
  assert.deepEqual(shown(heard.items), ['one?', 'one!', 'two?', 'two!'])
  retry('speaking', 'half')
  assert.deepEqual(shown(heard.items), ['one?', 'half', 'modelRejected', 'two?', 'two!'])
  window.core.close()
})

test('each target has its own chats; a removed one leaves the list, and the one shown before it is chosen', async () => {
  const window = testCore()
  await window.open()
  const notebook = calls.ConversationTarget.of.notebook({ notebookId: 'n' })
  const titles = async () => {
    const { selectedThreadId, entries } = await window.call(calls.getAgentThreadCatalog, { target })
    return entries.map(({ threadId, title }) => (threadId === selectedThreadId ? `>${title}` : title))
  }
  await window.call(calls.createAgentThread, { target: notebook, title: 'Elsewhere' })
  const first = await window.call(calls.createAgentThread, { target, title: 'New chat' })
  const second = await window.call(calls.createAgentThread, { target, title: 'New chat' })
  const long = 'How do I find out which of the many trees in the forest is the oldest one of all?'
  await window.call(calls.suggestAgentThreadTitle, { thread: first, title: long })
  await window.call(calls.suggestAgentThreadTitle, { thread: first, title: 'Too late' })
  await window.call(calls.renameAgentThread, { thread: second, title: ' Second \n one ' })
  const shortened = 'How do I find out which of the many trees in the…'
  assert.deepEqual(await titles(), ['>Second one', shortened])
  const news = window.listen(calls.followAgentThreads, {})
  await news.started
  await window.call(calls.deleteAgentThread, { thread: second })
  assert.deepEqual(await titles(), [`>${shortened}`])
  assert.deepEqual(news.items, [calls.AgentThreadsNews.of.catalog({ target })])
  window.core.close()
})

test('what a private window has asked is in no file, and goes with it', async () => {
  const window = testCore()
  await window.open()
  const ask = async (from: calls.ConversationTarget, name: string) =>
    addTurn(window, await window.call(calls.createAgentThread, { target: from, title: name }), name)
  const privateWindows = calls.ConversationTarget.of.privateWindows()
  const holds = (folder: string, word: string) =>
    readdirSync(folder).some((file) => readFileSync(join(folder, file)).includes(word))
  await ask(target, 'ordinary')
  await ask(privateWindows, 'confided')
  assert.deepEqual([holds(window.folder, 'ordinary'), holds(window.folder, 'confided')], [true, false])
  const titles = async () => {
    const { entries } = await window.call(calls.getAgentThreadCatalog, { target: privateWindows })
    return entries.map(({ title }) => title)
  }
  assert.deepEqual(await titles(), ['confided'])
  await window.call(calls.forgetPrivateAgentThreads)
  assert.deepEqual(await titles(), [])

  // As older versions have left it after a crash.
  await ask(target, 'crashed')
  const sql = "UPDATE agent_thread SET target = ? WHERE title = 'crashed'"
  window.core.db().run(sql, targetKey(privateWindows))
  const left = mkdtempSync(join(tmpdir(), 'core-'))
  cpSync(window.folder, left, { recursive: true })
  window.core.close()
  assert.equal(holds(left, 'crashed'), true)
  const next = testCore(left)
  await next.open()
  assert.equal(holds(left, 'crashed'), false)
  const { entries } = await next.call(calls.getAgentThreadCatalog, { target })
  assert.deepEqual(
    entries.map(({ title }) => title),
    ['ordinary'],
  )
  next.core.close()
})

const files: [what: string, hex: string, found: object | undefined][] = [
  [
    'a PNG',
    '89504e470d0a1a0a0000000d49484452000000200000001008',
    { mediaType: 'image/png', width: 32, height: 16 },
  ],
  ['a GIF', '47494638396120001000', { mediaType: 'image/gif', width: 32, height: 16 }],
  [
    'a photo taken upright',
    [
      'ffd8ffe1001e457869660000',
      '49492a0008000000',
      '0100',
      '120103000100000006000000',
      'ffc0001108001000200301',
    ].join(''),
    { mediaType: 'image/jpeg', width: 16, height: 32 },
  ],
  [
    'a WebP',
    '52494646000000005745425056503858000000000000000' + '01f00000f0000',
    { mediaType: 'image/webp', width: 32, height: 16 },
  ],
  ['a page that says it is a picture', '3c68746d6c3e', undefined],
  ['a file cut off', '89504e470d0a1a0a00', undefined],
]
test('an image is what its bytes say', () => {
  for (const [what, hex, found] of files)
    assert.deepEqual(readImageFile(Uint8Array.fromHex(hex)), found, what)
})
