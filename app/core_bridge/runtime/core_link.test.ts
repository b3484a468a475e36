import assert from 'node:assert/strict'
import { test } from 'node:test'
import { PreferenceError } from '../../../protocol/errors.ts'
import { Handle, handle, int32, streamOperation } from '../../../protocol/wire/wire.ts'
import { eventually } from '../../../tests/eventually.ts'
import { testWindow } from '../../../tests/test_window.ts'

const { listenCore, openCallCount } = await import('./core_link.ts')
const { fail } = await import('../../../core/runtime/answers.ts')

const countTo = streamOperation(998, 'countTo', {
  takes: { last: int32 },
  item: int32,
  fails: PreferenceError,
})
let stopped = 0
testWindow.core.answerStream(countTo, ({ last }, { item, end }) => {
  if (last < 0) fail(PreferenceError, PreferenceError.of.invalidValue({ field0: 'backwards' }))
  for (let number = 1; number <= last; number++) item(number)
  if (last < 3) queueMicrotask(end)
  return () => {
    stopped++
  }
})

/** What a listener hears until the stream ends, or until it has heard enough. */
function heard(last: number, enough = 99): Promise<(number | string)[]> {
  const news: (number | string)[] = []
  return new Promise((resolve) => {
    const stop = listenCore(
      countTo,
      { last },
      {
        item(number) {
          if (news.push(number) < enough) return
          stop()
          resolve(news)
        },
        end: (error) => resolve([...news, error?.message ?? 'end']),
      },
    )
  })
}

test('a stream delivers its items and its end, also when the call for it fails', async () => {
  assert.deepEqual(await heard(2), [1, 2, 'end'])
  assert.deepEqual(await heard(-1), ['PreferenceError.invalidValue(field0: backwards)'])
  assert.deepEqual(await heard(5, 4), [1, 2, 3, 4])
  await eventually(() => [stopped, openCallCount(), testWindow.core.answers.openStreamCount], [2, 0, 0])
})

test('a listener that throws keeps nothing from the others, and each hears when the core closes', async () => {
  const reported: unknown[] = []
  Object.assign(globalThis, { reportError: (error: unknown) => reported.push(error) })
  const broken = new Error('a broken listener')
  const news: unknown[] = []
  const fail = () => {
    throw broken
  }
  listenCore(countTo, { last: 3 }, { item: fail, end: fail })
  const third = Promise.withResolvers<void>()
  listenCore(
    countTo,
    { last: 3 },
    {
      item: (number) => void (news.push(number) === 3 && third.resolve()),
      end: (error) => news.push(error?.message ?? 'end'),
    },
  )
  await third.promise
  testWindow.core.close()
  assert.deepEqual(news, [1, 2, 3, 'end'])
  assert.deepEqual(new Set(reported), new Set([broken]))
  await new Promise((resolve) => setImmediate(resolve))
  assert.equal(openCallCount(), 0)
})

test('a stream of something that was let go ends with that error', async () => {
  const watchTab = streamOperation(997, 'watchTab', { takes: { tab: handle('Tab') }, item: int32 })
  const tab = new Handle('Tab', 5n)
  tab.dispose()
  const error = await new Promise<Error | undefined>((end) => {
    listenCore(watchTab, { tab }, { item() {}, end })
  })
  assert.equal(error?.name, 'DisposedHandleError')
  assert.equal(openCallCount(), 0)
})
