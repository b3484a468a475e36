import assert from 'node:assert/strict'
import { test } from 'node:test'
import { enterPrivateSession, onPrivateSessionEnd } from './partitions.ts'

test('a private session ends with the last who shares it, and the next one begins with nothing', () => {
  let endCount = 0
  onPrivateSessionEnd(() => endCount++)
  const [first, second] = [enterPrivateSession(), enterPrivateSession()]
  first.leave()
  const third = enterPrivateSession()
  second.leave()
  assert.deepEqual([third.partition, endCount], [first.partition, 0])
  third.leave()
  assert.equal(endCount, 1)
  assert.notEqual(enterPrivateSession().partition, first.partition)
})
