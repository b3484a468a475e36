import assert from 'node:assert/strict'
import { test } from 'node:test'
import { FeatureDoor } from './feature_door.ts'

test('a place shows what features have added in its own order, and each entry once', () => {
  const menu = new FeatureDoor<'share' | 'zoom' | 'print', string>(['share', 'zoom', 'print'])
  menu.add('print', 'Print')
  menu.add('share', 'Share')

  assert.deepEqual(menu.entries(), [
    ['share', 'Share'],
    ['print', 'Print'],
  ])
  assert.throws(() => menu.add('print', 'Print again'), /print was added twice/)
  assert.throws(() => menu.add('save' as 'print', 'Save'), /no place for save/)
})
