import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import type { Answer } from './post.ts'
import { type Receiver, WaitingReports } from './waiting_reports.ts'

interface Item {
  readonly id: string
  readonly atMs: number
}

type Reply = number | 'silence' | { readonly status: number; readonly retryAfter: string }

/** A queue whose receiver gives these answers, and then only 200. */
function testQueue(
  test: TestContext,
  replies: readonly Reply[] = [],
  receiver: Partial<Receiver<Item>> = {},
) {
  test.mock.timers.enable({ apis: ['setTimeout', 'Date'], now: 1_000_000 })
  const folder = mkdtempSync(join(tmpdir(), 'vexlan-queue-'))
  test.after(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'queue', 'items.json')
  const left = [...replies]
  const sent: string[] = []
  const lines: string[] = []
  const open = () =>
    new WaitingReports<Item>(
      {
        scope: 'Test',
        file,
        mostItems: 4,
        batchSize: 4,
        timeOf: ({ atMs }) => atMs,
        isItem: (value): value is Item => typeof (value as Item).id === 'string',
        requestFor: (items) => ({ url: '', headers: {}, body: items.map(({ id }) => id).join('') }),
        ...receiver,
      },
      {
        async post({ body }): Promise<Answer> {
          sent.push(`${(Date.now() - 1_000_000) / 1000} ${body}`)
          const reply = left.shift() ?? 200
          if (reply === 'silence') throw new Error('timed out')
          return typeof reply === 'number' ? { status: reply, retryAfter: undefined } : reply
        },
        log: (_, message) => void lines.push(message),
      },
    )
  const queue = open()
  const settle = async () => {
    for (let turn = 0; turn < 30; turn++) await new Promise((resolve) => setImmediate(resolve))
  }
  return {
    queue,
    open,
    file,
    sent,
    lines,
    async add(...ids: string[]) {
      for (const id of ids) await queue.add({ id, atMs: Date.now() })
    },
    /** Second by second, with all that happens in between. */
    async pass(seconds: number) {
      for (let second = 0; second < seconds; second++) {
        test.mock.timers.tick(1000)
        await settle()
      }
    },
    /** What it leaves behind. */
    async stored() {
      await queue.close()
      return existsSync(file) ? readFileSync(file, 'utf8') : undefined
    },
  }
}

const answers: readonly (readonly [
  title: string,
  replies: Reply[],
  sent: string[],
  receiver?: Partial<Receiver<Item>>,
])[] = [
  ['accepted at once', [], ['10 abc']],
  ['refused for good, it makes way', [400], ['10 abc']],
  ['too large, it is halved, and one alone is dropped', [413, 413], ['10 abc', '10 a', '10 b', '10 c']],
  ['busy, it is asked again when it says so', [{ status: 429, retryAfter: '25' }], ['10 abc', '35 abc']],
  ['never sooner than by our own schedule', [{ status: 503, retryAfter: '2' }], ['10 abc', '20 abc']],
  [
    'silent, it is tried three times more',
    ['silence', 500, 408, 'silence'],
    ['10 abc', '20 abc', '40 abc', '80 abc'],
  ],
  ['moved, it is not followed', [301], ['10 abc', '20 abc']],
  ['where it doesn’t know us yet, all waits', [401, 404], ['10 abc', '20 abc', '40 abc']],
  ['where it doesn’t know us, all is forgotten', [404], ['10 abc'], { endsWhenRefused: true }],
]
for (const [title, replies, expected, receiver] of answers) {
  test(`a receiver's answer: ${title}`, async (context) => {
    const { add, pass, sent, stored } = testQueue(context, replies, receiver)
    await add('a', 'b', 'c')
    await pass(300)
    assert.deepEqual(sent, expected)
    assert.equal((await stored()) === undefined, !title.startsWith('silent'))
  })
}

test('what could not be delivered goes out when the person is back, and after a restart', async (context) => {
  const { queue, open, add, pass, sent } = testQueue(context, Array(5).fill('silence'))
  await add('a')
  await pass(100)
  queue.setForeground(false)
  await pass(1000)
  assert.equal(sent.length, 4)
  queue.setForeground(true)
  await pass(11)
  assert.equal(sent.length, 5)
  await queue.close()
  await open().begin()
  await pass(11)
  assert.equal(sent.at(-1), '1121 a')
})

test('one bad entry is skipped, a damaged file forgotten, and nothing known comes twice', async (context) => {
  const { open, add, file, lines, sent, pass, stored } = testQueue(context, [], {
    idOf: ({ id }) => id,
  })
  await add('a', 'a')
  await pass(11)
  await add('a', 'b')
  assert.deepEqual(sent, ['10 a'])
  const { version, events, acknowledged } = JSON.parse((await stored()) ?? '')
  assert.deepEqual([version, events.length, acknowledged], [1, 1, ['a']])

  writeFileSync(file, JSON.stringify({ version: 1, events: [{}, ...events], acknowledged }))
  const second = open()
  await second.begin()
  assert.equal(lines.at(-1), 'cache_restored retained=1 discarded=1')
  await second.close()
  writeFileSync(file, '{"version":')
  await open().begin()
  assert.deepEqual([lines.at(-1), existsSync(file)], ['cache_discarded reason=invalid_json', false])
})

test('a full queue keeps the first faults, and the last counts', async (context) => {
  const ids = ['a', 'b', 'c', 'd', 'e']
  const faults = testQueue(context)
  await faults.add(...ids)
  await faults.pass(11)
  assert.deepEqual(faults.sent, ['10 abcd'])
  context.mock.timers.reset()
  const counts = testQueue(context, [], { keptMs: 5000 })
  await counts.add(...ids)
  assert.equal(JSON.parse((await counts.stored()) ?? '')[0].id, 'b')
  await counts.pass(11)
  assert.deepEqual(counts.sent, [], 'they are too old by now')
})
