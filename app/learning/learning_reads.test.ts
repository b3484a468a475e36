import assert from 'node:assert/strict'
import { test } from 'node:test'
import { testWindow } from '../../tests/test_window.ts'

const { store } = await import('../platform/store.ts')
const { learningRead, notebookListProvider } = await import('./learning_reads.ts')
const { learningRepository } = await import('./learning_repository.ts')

/** Waits for a state, however long the machine takes. */
async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await new Promise((resolve) => setTimeout(resolve, 5))
}

test('a list follows the store while somebody looks', async () => {
  const names = () => store.get(notebookListProvider).value?.map(({ name }) => name)
  const stop = store.sub(notebookListProvider, () => {})
  await until(() => names() !== undefined)
  assert.deepEqual(names(), [])
  const created = await learningRepository.createNotebook(' Physics ')
  assert.equal(created.outcome, 'success')
  await until(() => names()?.length === 1)
  assert.deepEqual(names(), ['Physics'])
  stop()
  await until(() => testWindow.core.answers.openStreamCount === 0)
})

test('an older answer never takes the place of a newer one, and a failure keeps what was read', async () => {
  const answers = [Promise.withResolvers<string>(), Promise.withResolvers<string>()] as const
  let asked = 0
  const provider = learningRead<string>(
    async () => {
      const answer = answers[asked++]
      if (!answer) return { outcome: 'failure', operation: 'test', error: 'gone' }
      return { outcome: 'success', value: await answer.promise }
    },
    () => true,
  )
  const reads = [store.set(provider), store.set(provider)]
  answers[1].resolve('new')
  await reads[1]
  answers[0].resolve('old')
  await reads[0]
  assert.deepEqual(store.get(provider), { value: 'new' })
  await store.set(provider)
  assert.deepEqual(store.get(provider), { value: 'new', error: 'gone' })
})

test('what is true until midnight is read again after it, and only while somebody looks', async (t) => {
  t.mock.timers.enable({ apis: ['Date', 'setInterval'], now: 0 })
  let reads = 0
  const provider = learningRead<number>(
    async () => ({ outcome: 'success', value: ++reads }),
    () => false,
    () => 15_000,
  )
  const stop = store.sub(provider, () => {})
  await until(() => store.get(provider).value === 1)
  t.mock.timers.tick(10_000)
  assert.equal(reads, 1)
  t.mock.timers.tick(10_000)
  await until(() => store.get(provider).value === 2)
  stop()
  t.mock.timers.tick(60_000)
  assert.equal(reads, 2)
})
